import { createApp, h, nextTick, shallowReactive, type Component, type ComponentPublicInstance } from 'vue'

type Props = Record<string, unknown>
type Slots = Record<string, () => unknown>

/** Mounts a component for a test. `set` changes its properties, including listeners such as `onClick`. */
export function show(component: Component, initial: Props = {}, slots: Slots = {}) {
  const props = shallowReactive<Props>({ ...initial })
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp({ render: () => h(component, { ...props, ref: 'shown' }, slots) })
  const root = app.mount(host)
  return {
    host,
    find: (selector: string): HTMLElement => {
      const found = host.querySelector<HTMLElement>(selector)
      if (!found) throw new Error(`nothing matches ${selector} in ${host.innerHTML}`)
      return found
    },
    /** The component itself, for its methods. */
    vm: root.$refs.shown as ComponentPublicInstance & Record<string, never>,
    async set(changes: Props) {
      Object.assign(props, changes)
      await nextTick()
    },
    close() {
      app.unmount()
      host.remove()
    },
  }
}
