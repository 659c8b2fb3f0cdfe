import { isVNode, nextTick, type ComponentPublicInstance, type VNode } from 'vue'

/** What can be asked of an element. */
const FIELDS = {
  boundingClientRect(element: Element) {
    const { left, top, right, bottom, width, height } = element.getBoundingClientRect()
    return { id: element.id, left, top, right, bottom, width, height }
  },
  scrollOffset: ({ id, scrollLeft, scrollTop, scrollWidth, scrollHeight }: Element) => ({
    id,
    scrollLeft,
    scrollTop,
    scrollWidth,
    scrollHeight,
  }),
  /** Of a canvas its drawing context. */
  context: (element: Element) => ({
    context: element instanceof HTMLCanvasElement ? element.getContext('2d') : element,
  }),
  node: (node: Element) => ({ node }),
}

type Fields = typeof FIELDS
type Field = keyof Fields
type Measured<F extends Field> = ReturnType<Fields[F]>
type Receiver = { readonly $el: Node }

const isField = (name: unknown): name is Field => typeof name === 'string' && Object.hasOwn(FIELDS, name)

/** TypeScript's own `call` knows only one form of a function, and this one is always called on a component. */
interface Query {
  call(component: Receiver, selector: string, all: true): Promise<Measured<'boundingClientRect'>[]>
  call<F extends Field>(component: Receiver, selector: string, field: F, all: true): Promise<Measured<F>[]>
  call<F extends Field = 'boundingClientRect'>(
    component: Receiver,
    selector: string,
    field?: F | false,
  ): Promise<Measured<F> | undefined>
}

async function measure(
  this: Receiver,
  selector = '',
  field: Field | boolean = 'boundingClientRect',
  all = field === true,
): Promise<unknown> {
  // What was changed just before is on the screen only after the next render.
  await nextTick()
  // A component with several roots begins with an empty text.
  const root = this.$el instanceof Element ? this.$el : this.$el.parentElement
  if (!selector || !root) return root
  const found = [...(root.matches(selector) ? [root] : []), ...root.querySelectorAll(selector)]
  const read: (element: Element) => object = FIELDS[isField(field) ? field : 'boundingClientRect']
  return all ? found.map(read) : found.slice(0, 1).map(read)[0]
}

/**
 * `query.call(this, '.box')` measures the first of the component's own elements that fits (undefined when none
 * does), with `true` all of them. Without a selector it gives the component's root.
 */
export const query = measure as Query

/** "page" or "component", by what it is called on. */
export function pageType(this: object): string {
  return '$page' in this ? 'page' : 'component'
}

function ownChildren(node: VNode): VNode[] {
  if (node.component) return [node]
  return Array.isArray(node.children) ? node.children.filter(isVNode).flatMap(ownChildren) : []
}

/** The component's own child with this id: "#picker". */
export function getComponent(
  instance: ComponentPublicInstance | { $vm?: ComponentPublicInstance },
  selector: string,
): ComponentPublicInstance | undefined {
  const component = '$' in instance ? instance : instance.$vm
  const child =
    component && ownChildren(component.$.subTree).find(({ props }) => `#${props?.id}` === selector)
  return child?.component?.proxy ?? undefined
}
