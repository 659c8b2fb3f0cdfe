import Squire from 'squire-rte'
import { toast } from '@/lib/uniapi'
import { changes } from './changes'
import { fromSurface, toSurface } from './content'
import { CHECKED, formatsAt, VALUES, type Formats } from './formats'
import { stateOf } from './tools'

/** Each undo step is a copy of the text, so there are fewer steps for long texts (size in bytes). */
const UNDO = { documentSizeThreshold: 100_000, undoLimit: 50 }

interface SurfaceHooks {
  input(): void
  /** Called when the cursor moves, or its formats change. */
  status(): void
  focus(): void
}

const reportPictures = () => toast('图片没有粘贴，请另行上传')

/** Whether a pasted text contains pictures that are only on the computer it was copied on. */
function hasLocalPictures(html = ''): boolean {
  const { images } = new DOMParser().parseFromString(html, 'text/html')
  return Array.from(images).some(({ src }) => !/^(https?|data):/.test(src))
}

const elementOf = (node: Node | null) => (node instanceof Element ? node : node?.parentElement)

/** The editable text. Its `html` is the form in which texts are stored. */
export class Surface {
  /** The formats where a link is to be inserted. The editor forgets those without text when it loses the focus. */
  private chosen: Formats = { on: new Set() }
  /** Where pictures are inserted once they are uploaded. It moves with the text around it. */
  private place?: Range

  private constructor(
    private readonly editor: Squire,
    private readonly root: HTMLElement,
    private readonly toFragment: (html: string) => DocumentFragment,
  ) {}

  static open(root: HTMLElement, domain: () => string | null, hooks: SurfaceHooks): Surface {
    const toFragment = (html: string) => document.importNode(toSurface(html, domain()), true)
    const editor = new Squire(root, {
      blockTag: 'P',
      addLinks: false,
      undo: UNDO,
      sanitizeToDOMFragment: toFragment,
    })
    const surface = new Surface(editor, root, toFragment)
    editor.addEventListener('input', () => {
      surface.untickNewItem()
      surface.dropTypedNumber()
      hooks.input()
    })
    for (const name of ['pathChange', 'cursor', 'select']) editor.addEventListener(name, hooks.status)
    editor.addEventListener('focus', hooks.focus)
    editor.addEventListener('pasteImage', reportPictures)
    editor.addEventListener('willPaste', (event) => {
      if (event instanceof CustomEvent && hasLocalPictures(event.detail.html)) reportPictures()
    })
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

  /** Formats the selection, or the text typed next. */
  format(name: string, value = ''): void {
    const isOn = this.formats().on.has(stateOf({ format: name, value }))
    changes[name]?.(this.editor, value, isOn)
    this.editor.focus()
  }

  get selectedText(): string {
    return this.editor.getSelectedText()
  }

  /** Selects and returns the link at the cursor. */
  takeLink(): HTMLAnchorElement | null {
    this.chosen = this.formats()
    const link = elementOf(this.firstSelected())?.closest('a') ?? null
    if (link) this.select(link)
    return link
  }

  /** Focuses the text, with the cursor where it was. */
  focus(): void {
    this.editor.focus()
  }

  /** Replaces the selection with a link. Without an address it only removes the link. */
  insertLink(address: string, text: string): void {
    if (!address || text === this.selectedText) {
      if (address) this.editor.makeLink(address)
      else this.editor.removeLink()
      // Text typed next should follow the link rather than replace it.
      const range = this.editor.getSelection()
      range.collapse(false)
      this.editor.setSelection(range)
      return
    }
    const link = document.createElement('a')
    link.href = address
    link.textContent = text
    this.keepState()
    // Inside the formatted text around it, so that what is typed next has the same colour.
    const range = this.editor.getSelection()
    range.insertNode(link)
    range.setStartAfter(link)
    if (!range.collapsed) {
      this.editor.setSelection(range)
      this.editor.insertHTML('')
      range.setStartAfter(link)
      range.collapse(true)
    }
    this.editor.setSelection(range)
    this.editor.focus()
    const kept = this.formats()
    for (const name of VALUES) {
      const value = this.chosen[name]
      if (value && !kept[name]) this.format(name, value)
    }
  }

  /** Keeps the cursor's place for the pictures being uploaded, and lets the user type on. */
  keepPlace(): void {
    this.place = this.editor.getSelection().cloneRange()
    this.place.collapse(false)
    this.editor.focus()
  }

  /** Inserts a picture at the place kept for it. A cursor that is still there moves behind it; any other stays. */
  insertPicture(address: string, name = ''): void {
    const picture = document.createElement('img')
    picture.setAttribute('src', address)
    picture.alt = name
    picture.style.maxWidth = '100%'
    const cursor = this.editor.getSelection()
    // The place is lost if the whole text was replaced meanwhile, as by undoing.
    const place = this.place && this.place.startContainer !== this.root ? this.place : cursor
    const isHere = cursor.compareBoundaryPoints(Range.END_TO_END, place) === 0
    this.keepState()
    place.insertNode(this.toFragment(picture.outerHTML))
    place.collapse(false)
    if (isHere) this.editor.setSelection(place.cloneRange())
  }

  removePicture(picture: HTMLElement): void {
    this.select(picture)
    this.editor.insertHTML('')
  }

  resizePicture({ style }: HTMLElement, percent: number): void {
    style.width = `${percent}%`
    style.height = 'auto'
  }

  /** Saves an undo step. Call it before changing the document directly. */
  keepState(): void {
    this.editor.saveUndoState()
  }

  /** Toggles the checklist item whose box was tapped. */
  tick({ clientX, clientY }: MouseEvent): void {
    const item = [...this.root.querySelectorAll('li')].find((li) => {
      const { top, bottom, left } = li.getBoundingClientRect()
      return clientX < left && clientY >= top && clientY < bottom
    })
    if (!item?.parentElement?.style.listStyleType.includes('☐')) return
    this.keepState()
    item.style.listStyleType = item.style.listStyleType ? '' : CHECKED
  }

  /** Scrolls the cursor into view. */
  showCursor(area: HTMLElement): void {
    const hidden = this.editor.getCursorPosition().bottom - area.getBoundingClientRect().bottom
    if (hidden > 0) area.scrollTop += hidden
  }

  private select(node: Node): void {
    const range = document.createRange()
    range.selectNode(node)
    this.editor.setSelection(range)
  }

  /** The first selected node. A selection may begin at the end of the previous text node. */
  private firstSelected(): Node | null {
    const { startContainer, startOffset, collapsed } = this.editor.getSelection()
    if (collapsed) return startContainer
    if (!(startContainer instanceof Text)) return startContainer.childNodes[startOffset] ?? startContainer
    if (startOffset < startContainer.length) return startContainer
    const letters = document.createTreeWalker(this.root, NodeFilter.SHOW_TEXT)
    letters.currentNode = startContainer
    return letters.nextNode()
  }

  /** Unticks a new checklist item, which inherits the state of the one above. */
  private untickNewItem(): void {
    const { startContainer, collapsed } = this.editor.getSelection()
    const item = collapsed && elementOf(startContainer)?.closest('li')
    if (item && !item.textContent && item.style.listStyleType) item.style.listStyleType = ''
  }

  /** The editor turns a typed "1. " into a numbered list. Whoever types "2. " on the next line means its number. */
  private dropTypedNumber(): void {
    const { startContainer, collapsed } = this.editor.getSelection()
    const item = collapsed && elementOf(startContainer)?.closest('ol > li')
    if (!item || !/^\d+\.\s$/.test(item.textContent)) return
    const number = [...(item.parentElement?.children ?? [])].indexOf(item) + 1
    if (parseInt(item.textContent) !== number) return
    item.replaceChildren(document.createElement('br'))
    getSelection()?.collapse(item, 0)
  }
}
