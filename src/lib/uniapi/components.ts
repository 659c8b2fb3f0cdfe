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

/**
 * Called on a component: measures the first of its own elements that fits the selector (undefined when none does),
 * or all of them. Without a selector it gives the component's root.
 */
export function query(this: Receiver, selector: string, all: true): Promise<Measured<'boundingClientRect'>[]>
export function query<F extends Field>(
  this: Receiver,
  selector: string,
  field: F,
  all: true,
): Promise<Measured<F>[]>
export function query<F extends Field = 'boundingClientRect'>(
  this: Receiver,
  selector: string,
  field?: F | false,
  all?: false,
): Promise<Measured<F> | undefined>
export async function query(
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
  const measure: (element: Element) => object = FIELDS[isField(field) ? field : 'boundingClientRect']
  return all ? found.map(measure) : found.slice(0, 1).map(measure)[0]
}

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
