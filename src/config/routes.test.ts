// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { appConfig, pagesConfig, routeTable } from './routes'

const route = (path: string) => routeTable.find((entry) => entry.path === path)
const pathsWith = (key: 'isTabBar' | 'isNative' | 'enablePullDownRefresh' | 'isEntry') =>
  routeTable.filter((entry) => entry[key]).map((entry) => entry.path)

describe('route table', () => {
  it('knows 188 pages by folder, each once, in the order of the page configuration', () => {
    expect(pagesConfig.pages).toHaveLength(9)
    expect(pagesConfig.subPackages.map(({ root, pages }) => [root, pages.length])).toEqual([
      ['pages_index', 37],
      ['pages_mine', 26],
      ['pages_work', 49],
      ['pages_teach', 34],
      ['pages_tool', 18],
      ['pages_study', 14],
      ['uni_modules/qor-ui/pages', 1],
    ])
    expect(new Set(routeTable.map((entry) => entry.path)).size).toBe(188)
    expect(routeTable[0].path).toBe('pages/index/index')
    expect(routeTable[187].path).toBe('uni_modules/qor-ui/pages/input')
  })

  it('leaves 19 titles to the pages and two to the default', () => {
    expect(routeTable.filter((entry) => entry.titleText === '')).toHaveLength(19)
    expect(routeTable.flatMap((entry, index) => (entry.titleText === undefined ? index : []))).toEqual([7, 8])
  })

  it('marks what sets pages apart', () => {
    expect(pathsWith('isTabBar')).toEqual(appConfig.tabBar.list.map((tab) => tab.pagePath))
    expect(pathsWith('isEntry')).toEqual(['pages/index/index'])
    expect(pathsWith('isNative')).toEqual(['pages/lesson/lesson', 'pages_index/lesson/player'])
    expect(pathsWith('enablePullDownRefresh')).toEqual(['pages/index/index', 'pages_index/leave/leave'])
    expect(routeTable.filter((entry) => entry.navigationStyle === 'custom')).toHaveLength(12)
    expect(route('pages/contact/index')).toMatchObject({ tabBarIndex: 3, isQuit: true })
    expect(route('pages_mine/vantor/deviceother')?.buttons).toEqual([
      { type: 'menu', fontSize: '27px', text: '' },
    ])
    expect(route('pages_teach/classes/record')?.buttons).toEqual([
      { text: '切换', fontSize: '16px', width: '60px' },
    ])
  })
})
