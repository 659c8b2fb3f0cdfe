import { createApp, h, type Component, type ComponentPublicInstance } from 'vue'
import { onTestFinished } from 'vitest'
import { installLibrary, pageMixin } from '@/lib/install'
import { installHooks } from '@/runtime/pages/hooks'
import { makePage, pageKey } from '@/runtime/pages/page'

let lastId = 0

/** Mounts a component with everything that a page has, but without the page stack. */
export function mountPage(screen: Component = { render: () => h('div') }) {
  const definition = { path: 'office/form' }
  const { page: record } = makePage({ id: ++lastId, definition, title: '', query: '', onHanded() {} })
  const app = createApp({ ...screen, mixins: [pageMixin] }).provide(pageKey, record)
  installLibrary(app)
  installHooks(app)
  const page: ComponentPublicInstance = app.mount(document.createElement('div'))
  page.$page = record
  record.$vm = page
  const close = () => void (page.$.isUnmounted || app.unmount())
  onTestFinished(close)
  return { page, close }
}

/** A promise that the test resolves itself. */
export function deferred<Value>() {
  let resolve: (value: Value) => void = () => {}
  const promise = new Promise<Value>((settle) => (resolve = settle))
  return { promise, resolve }
}
