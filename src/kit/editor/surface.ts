import Squire from 'squire-rte'
import { changes } from './changes'
import { fromSurface, toSurface } from './content'
import { CHECKED, formatsAt, type Formats } from './formats'
import { stateOf } from './tools'

/** Each step back is a copy of the text: of a long one (in bytes) only so many are kept. */
const UNDO = { documentSizeThreshold: 100_000, undoLimit: 50 }

interface SurfaceHooks {
  input(): void
  /** The cursor moved, or the formats under it changed. */
  status(): void
  focus(): void
  blur(): void
}

const elementOf = (node: Node | null) => (node instanceof Element ? node : node?.parentElement)

/** The editable text. What it takes and gives is the stored form. */
export class Surface {
  private constructor(
    private readonly editor: Squire,
    private readonly root: HTMLElement,
  ) {}

  static open(root: HTMLElement, domain: () => string | null, hooks: SurfaceHooks): Surface {
    const editor = new Squire(root, {
      blockTag: 'P',
      addLinks: false,
      undo: UNDO,
      sanitizeToDOMFragment: (html) => document.importNode(toSurface(html, domain()), true),
    })
    const surface = new Surface(editor, root)
    editor.addEventListener('input', () => {
      surface.untickNewItem()
      hooks.input()
    })
    for (const name of ['pathChange', 'cursor', 'select']) editor.addEventListener(name, hooks.status)
    editor.addEventListener('focus', hooks.focus)
    editor.addEventListener('blur', hooks.blur)
    return surface
  }

  close(): void {
    this.editor.destroy()
  }

  get html(): string {
    return fromSurface(this.editor.getHTML())
  }
  set html(html: string) {
    this.editor.setHTML(html)
  }

  formats(): Formats {
    return formatsAt(this.firstSelected(), this.root)
  }

  /** Changes what is selected, or what is typed next. */
  format(name: string, value = ''): void {
    const isOn = this.formats().on.has(stateOf({ format: name, value }))
    changes[name]?.(this.editor, value, isOn)
    this.editor.focus()
  }

  get selectedText(): string {
    return this.editor.getSelectedText()
  }

  /** The link under the cursor, which is then selected as a whole. */
  takeLink(): HTMLAnchorElement | null {
    const link = elementOf(this.firstSelected())?.closest('a') ?? null
    if (link) this.select(link)
    return link
  }

  /** In place of what is selected; without an address the words stay and lead nowhere. */
  insertLink(address: string, text: string): void {
    if (!address) return void this.editor.removeLink()
    if (text === this.selectedText) return void this.editor.makeLink(address)
    const link = document.createElement('a')
    link.href = address
    link.textContent = text
    this.insert(link)
  }

  insertPicture(address: string, name = ''): void {
    const picture = document.createElement('img')
    picture.setAttribute('src', address)
    picture.alt = name
    picture.style.maxWidth = '100%'
    this.insert(picture)
  }

  removePicture(picture: HTMLElement): void {
    this.select(picture)
    this.editor.insertHTML('')
  }

  resizePicture({ style }: HTMLElement, percent: number): void {
    style.width = `${percent}%`
    style.height = 'auto'
  }

  /** Before a change that the surface doesn't make itself, so that it can be undone. */
  keepState(): void {
    this.editor.saveUndoState()
  }

  /** Ticks or unticks the item beside whose words the finger was. */
  tick({ clientX, clientY }: MouseEvent): void {
    const item = [...this.root.querySelectorAll('li')].find((li) => {
      const { top, bottom, left } = li.getBoundingClientRect()
      return clientX < left && clientY >= top && clientY < bottom
    })
    if (!item?.parentElement?.style.listStyleType.includes('☐')) return
    this.keepState()
    item.style.listStyleType = item.style.listStyleType ? '' : CHECKED
  }

  /** Within the box in which the text scrolls. */
  showCursor(area: HTMLElement): void {
    const hidden = this.editor.getCursorPosition().bottom - area.getBoundingClientRect().bottom
    if (hidden > 0) area.scrollTop += hidden
  }

  private insert(element: HTMLElement): void {
    this.editor.insertHTML(element.outerHTML)
    this.editor.focus()
  }

  private select(node: Node): void {
    const range = document.createRange()
    range.selectNode(node)
    this.editor.setSelection(range)
  }

  /** A selection may begin behind the last letter before it. */
  private firstSelected(): Node | null {
    const { startContainer, startOffset, collapsed } = this.editor.getSelection()
    if (collapsed) return startContainer
    if (!(startContainer instanceof Text)) return startContainer.childNodes[startOffset] ?? startContainer
    if (startOffset < startContainer.length) return startContainer
    const letters = document.createTreeWalker(this.root, NodeFilter.SHOW_TEXT)
    letters.currentNode = startContainer
    return letters.nextNode()
  }

  /** The item after a ticked one begins like it, though nobody has ticked it yet. */
  private untickNewItem(): void {
    const { startContainer, collapsed } = this.editor.getSelection()
    const item = collapsed && elementOf(startContainer)?.closest('li')
    if (item && !item.textContent && item.style.listStyleType) item.style.listStyleType = ''
  }
}
