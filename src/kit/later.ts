import { defineAsyncComponent, defineComponent, h, shallowRef, type Component } from 'vue'
import QorButton from './button/qor-button.vue'

/**
 * A part that a screen opens without: `components: { Toolbar: toolbar.component }`. While it loads, its place says so,
 * and after a failure offers another try. What a tap opens is fetched as soon as its owner is there
 * (`mounted: toolbar.fetch`), so that a dead spot finds it in place.
 */
export function later<Part extends Component>(load: () => Promise<{ default: Part }>) {
  const retry = shallowRef<() => void>()
  function tryAgain() {
    const start = retry.value
    retry.value = undefined
    start?.()
  }
  const Placeholder = defineComponent({
    inheritAttrs: false,
    created: tryAgain,
    render: () =>
      retry.value
        ? h(QorButton, { small: true, plain: true, onClick: tryAgain }, () => '加载失败，点击重试')
        : h('span', { class: 'text-meta' }, '加载中...'),
  })
  return {
    component: defineAsyncComponent({
      loader: load,
      loadingComponent: Placeholder,
      onError: (_error, start) => (retry.value = start),
    }),
    fetch: () => void load().catch(() => undefined),
  }
}
