import { expect, test } from 'vitest'
import { $uStore } from '@/store'
import { kindOf, mayManage, shownMembers } from './groupset'
import { fitInto, getAddress, readLocation } from './location'
import { menuOf } from './message'

test.each([
  ['usr1', 'cls1', '取消公开,消息置顶'],
  ['usr1', 'cls2', '公开聊天,取消置顶'],
  ['par1', 'cls1', '消息置顶'],
  ['usr1', 'dep1', '消息置顶'],
  ['usr1', '9001', '消息置顶,删除聊天'],
])('%s is offered for the conversation %s: %s', (uniquecode, id, titles) => {
  $uStore('vuex_user.userInfo', { uniquecode })
  $uStore('vuex_user.config', { top: 'cls2,cls11', public: 'cls1' })
  expect(
    menuOf({ id })
      .map(({ title }) => title)
      .join(),
  ).toBe(titles)
})

test('only a custom group is managed, and its head stands first', () => {
  const teleList = ['usr1', 'usr2', 'usr3'].map((fromid) => ({ fromid }))
  const manages = (fromid: string, uniquecode: string) =>
    mayManage({ uniquecode }, { fromid, headercode: 'usr2', teleList })
  expect([manages('9001', 'usr2'), manages('9001', 'usr1'), manages('cls1', 'usr2')]).toEqual([
    true,
    false,
    false,
  ])
  expect(shownMembers(teleList, 'usr2', 2)).toEqual([teleList[1], teleList[0]])
  expect([kindOf('s1-duty', {}), kindOf('s1-duty', { grouptype: 5 }), kindOf('9001', {})]).toEqual([4, 5, 1])
})

test.each([
  ['南京市玄武区x', '江苏省南京市玄武区x'],
  ['江苏省南京市玄武区x', '江苏省南京市玄武区x'],
  ['图书馆', '江苏省南京市玄武区图书馆'],
  ['', ''],
])('the address "%s" becomes "%s"', (text, address) => {
  expect(getAddress(text, ['江苏省', '南京市', '玄武区'])).toBe(address)
})

test('a sparse location keeps its address and offers six places; a photo fits the page', () => {
  const { address, places } = readLocation({
    address: '文澜路',
    pois: [...'甲乙丙丁戊己庚'].map((title) => ({ title })),
  })
  expect([address, places.length]).toEqual(['文澜路', 6])
  expect(fitInto({ width: 400, height: 800 }, { width: 4000, height: 3000 })).toEqual({
    width: 400,
    height: 300,
  })
  expect(fitInto({ width: 400, height: 800 }, { width: 1000, height: 4000 })).toEqual({
    width: 200,
    height: 800,
  })
})
