// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import { appConfig, pagesConfig, routeTable } from './routes'
import { screenFile } from './screen-files'

const PLATFORM_PAGES = ['pages/platform/actionsheet', 'pages/platform/pdfviewer']

const ownRoutes = routeTable.filter(({ path }) => !PLATFORM_PAGES.includes(path))
const route = (path: string) => routeTable.find((entry) => entry.path === path)
const pathsWith = (key: 'isTabBar' | 'isNative' | 'isEntry') =>
  routeTable.filter((entry) => entry[key]).map((entry) => entry.path)

/** The files of screens. Those that begin with a capital letter are parts of screens. */
const screens = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .map((file) => `src/${file.replaceAll('\\', '/')}`)
  .filter((file) => /^src\/pages.*\/[a-z][^/]*\.vue$/.test(file))

describe('route table', () => {
  it('has each screen once', () => {
    expect(ownRoutes.map(({ path }) => screenFile(path)).sort()).toEqual(screens.sort())
  })

  it('begins with the main package, and the home page', () => {
    expect(routeTable[0].path).toBe('pages/index/index')
    expect(pagesConfig.pages.filter(({ path }) => !path.startsWith('pages/'))).toEqual([])
  })

  it('leaves out a title only for the pages of the platform; an empty one is the page’s to set', () => {
    expect(routeTable.filter(({ titleText }) => titleText === undefined).map(({ path }) => path)).toEqual(
      PLATFORM_PAGES,
    )
    expect(route('pages_mine/help')?.titleText).toBe('')
  })

  it('gives no second bar to a screen that draws its own', () => {
    const drawing = ownRoutes.filter(({ path }) =>
      readFileSync(screenFile(path), 'utf8').includes('<qor-nav-bar'),
    )
    expect(drawing.map(({ path }) => path)).toContain('pages_index/message/chat')
    expect(drawing.filter(({ navigationStyle }) => navigationStyle !== 'custom')).toEqual([])
  })

  it('marks what sets pages apart', () => {
    expect(pathsWith('isTabBar')).toEqual(appConfig.tabBar.list.map((tab) => tab.pagePath))
    expect(pathsWith('isEntry')).toEqual(['pages/index/index'])
    expect(pathsWith('isNative')).toEqual(['pages/lesson/lesson', 'pages_index/lesson/player'])
    expect(route('pages/index/index')).toMatchObject({ enablePullDownRefresh: true })
    expect(route('pages/contact/index')).toMatchObject({ tabBarIndex: 3, isQuit: true })
    expect(route('pages_mine/vantor/deviceother')?.buttons).toEqual([
      { type: 'menu', fontSize: '27px', text: '' },
    ])
    expect(route('pages_teach/classes/record')?.buttons).toEqual([
      { text: '切换', fontSize: '16px', width: '60px' },
    ])
  })
})
