/*
 * Checks that the notices of nested forms in a panel are merged, while the page's form keeps its
 * own. Plain objects linked by `$parent` take the place of components.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { addKept, findPanel, noticesIn, removeKept } from './kept'

type Part = Parameters<typeof findPanel>[0]

const component = (parent: Part = null) => shallowReactive({ $parent: parent }) as NonNullable<Part>
const notice = (run: () => void) => ({ text: '已恢复', actions: [{ text: '不要了', run }] })

beforeEach(() => vi.useFakeTimers())

it('a panel shows one line for all forms that it opened with, and its button serves each', () => {
  const [page, panel] = [component(), { shut: () => undefined }]
  const outer = component(page)
  const inner = component(outer)
  // Added before the timers run, which separates this form from those that come with the panel.
  addKept(page, { onPanelClosed: () => undefined }).notice = notice(() => undefined)
  // The page's own form was there before the panel opened.
  vi.runAllTimers()
  const dropped: string[] = []
  addKept(outer, { onPanelClosed: () => undefined }).notice = notice(() => dropped.push('files'))
  addKept(inner, { onPanelClosed: () => undefined }).notice = notice(() => dropped.push('text'))
  findPanel(inner, panel)

  const lines = noticesIn(undefined, panel)
  expect(lines).toHaveLength(1)
  lines[0].actions[0].run()
  // Sorted, because the order in which the forms are served doesn't matter.
  expect(dropped.sort()).toEqual(['files', 'text'])
  // Without a panel, only the page's own notice is left.
  expect(noticesIn()).toHaveLength(1)
  for (const form of [page, outer, inner]) removeKept(form)
})
