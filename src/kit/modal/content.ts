export type ModalType =
  'default' | 'select' | 'multiSelect' | 'advert' | 'notify' | 'share' | 'input' | 'custom'

/** A row of a dialog, to choose, to tick or to fill in. */
export interface ModalItem {
  title?: string
  icon?: string
  /** The text typed into a field. */
  content?: string
  /** Whether the row is ticked. */
  flag?: boolean
  radioColor?: string
  /** The type of a field: number, digit, idcard, password or text. */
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

/** The rows of a dialog. They aren't copied: changes by the user are written to the caller's objects. */
export function itemsOf(content?: ModalContent): ModalItem[] {
  if (Array.isArray(content)) return content
  return Array.isArray(content?.content) ? content.content : []
}

export function textsOf(content?: ModalContent): Omit<ModalTexts, 'content'> & { content: string } {
  const texts = Array.isArray(content) ? {} : { ...content }
  return { ...texts, content: typeof texts.content === 'string' ? texts.content : '' }
}

/** Ticks a row, and all others with the same title. */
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
  // Some ID numbers end in an X, so the keyboard needs letters.
  idcard: { type: 'text', inputMode: 'text' },
  password: { type: 'password', inputMode: 'text' },
}

/** The keyboard for a field. Undefined for unknown types, which only show the label. */
export function keyboardOf({ type }: ModalItem): Keyboard | undefined {
  return KEYBOARDS[type || 'text']
}
