import { isVNode, nextTick, type ComponentPublicInstance, type VNode } from 'vue'

/** The properties of an element that can be queried. */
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
  /** The drawing context, if it is a canvas. */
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

/** Declares `call` for both forms of the function, since TypeScript's own `call` only supports one. */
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
  // Recent changes only appear on the screen after the next rendering.
  await nextTick()
  // If a component has several roots, `$el` is an empty text node.
  const root = this.$el instanceof Element ? this.$el : this.$el.parentElement
  if (!selector || !root) return root
  const found = [...(root.matches(selector) ? [root] : []), ...root.querySelectorAll(selector)]
  const read: (element: Element) => object = FIELDS[isField(field) ? field : 'boundingClientRect']
  return all ? found.map(read) : found.slice(0, 1).map(read)[0]
}

/**
 * Measures an element of the component: `query.call(this, '.box')` returns the first match or undefined; with `true`,
 * all matches. Without a selector, it returns the component's root.
 */
export const query = measure as Query

/** Returns "page" or "component", depending on what it is called on. */
export function pageType(this: object): string {
  return '$page' in this ? 'page' : 'component'
}

function ownChildren(node: VNode): VNode[] {
  if (node.component) return [node]
  return Array.isArray(node.children) ? node.children.filter(isVNode).flatMap(ownChildren) : []
}

/** The child component with this id, such as "#picker". */
export function getComponent(
  instance: ComponentPublicInstance | { $vm?: ComponentPublicInstance },
  selector: string,
): ComponentPublicInstance | undefined {
  const component = '$' in instance ? instance : instance.$vm
  const child =
    component && ownChildren(component.$.subTree).find(({ props }) => `#${props?.id}` === selector)
  return child?.component?.proxy ?? undefined
}
