import { defineAsyncComponent, defineComponent, h, shallowRef, type Component } from 'vue'
import QorButton from './button/qor-button.vue'

/**
 * A component that is loaded after the screen: `components: { Toolbar: toolbar.component }`. While it is loading, a
 * text says so, and if that fails, there is a retry button. For components that open on a tap, start loading as soon as
 * their owner is there (`mounted: toolbar.fetch`), in case the network is bad later.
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
