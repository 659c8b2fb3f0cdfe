import { expect, test } from 'vitest'
import { createApp, defineComponent } from 'vue'
import { latestOnly } from './latest'

const search = (text: string) => Promise.resolve(text)

test('only the last request gets its reply', async () => {
  const latest = latestOnly()
  expect(await Promise.all([latest(search('七')), latest(search('七年级'))])).toEqual([undefined, '七年级'])
  const pending = latest(search('八'))
  latest.drop()
  expect([await pending, await latest(search('九'))]).toEqual([undefined, '九'])
})

test('a closed page gets no reply, also when a mixin asks', async () => {
  const searches = { data: () => ({ latest: latestOnly() }) }
  const app = createApp(defineComponent({ mixins: [searches], render: () => null }))
  const page = app.mount(document.createElement('div')) as unknown as ReturnType<typeof searches.data>
  const pending = page.latest(search('七'))
  app.unmount()
  expect(await pending).toBeUndefined()
})
