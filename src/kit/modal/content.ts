export type ModalType =
  'default' | 'select' | 'multiSelect' | 'advert' | 'notify' | 'share' | 'input' | 'custom'

/** A row to choose, to tick or to fill in. */
export interface ModalItem {
  title?: string
  icon?: string
  /** Of a field: what is typed in it. */
  content?: string
  /** Ticked. */
  flag?: boolean
  radioColor?: string
  /** Of a field: number, digit, idcard, password or text. */
  type?: string
  placeholder?: string
}

interface ModalTexts {
  title?: string
  content?: string | ModalItem[]
  src?: string
  width?: string | number
  height?: string | number
  cancelText?: string
  confirmText?: string
  cancelColor?: string
  confirmColor?: string
}

export type ModalContent = ModalTexts | ModalItem[]

/** The rows themselves, not copies: what is ticked or typed is written into the caller's records. */
export function itemsOf(content?: ModalContent): ModalItem[] {
  if (Array.isArray(content)) return content
  return Array.isArray(content?.content) ? content.content : []
}

export function textsOf(content?: ModalContent): Omit<ModalTexts, 'content'> & { content: string } {
  const texts = Array.isArray(content) ? {} : { ...content }
  return { ...texts, content: typeof texts.content === 'string' ? texts.content : '' }
}

/** Rows of one title are ticked together. */
export function tick(items: ModalItem[], item: ModalItem, on: boolean): void {
  const ticked = new Set(items.filter(({ flag }) => flag).map(({ title }) => title))
  if (on) ticked.add(item.title)
  else ticked.delete(item.title)
  for (const each of items) each.flag = ticked.has(each.title)
}

type Keyboard = Pick<HTMLInputElement, 'type' | 'inputMode'>

const KEYBOARDS: Record<string, Keyboard> = {
  text: { type: 'text', inputMode: 'text' },
  number: { type: 'text', inputMode: 'numeric' },
  digit: { type: 'text', inputMode: 'decimal' },
  // Ends in an X now and then, so digits alone won't do.
  idcard: { type: 'text', inputMode: 'text' },
  password: { type: 'password', inputMode: 'text' },
}

/** Nothing for an unknown type: such a field is its label alone. */
export function keyboardOf({ type }: ModalItem): Keyboard | undefined {
  return KEYBOARDS[type || 'text']
}
