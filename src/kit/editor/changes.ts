/*
 * Maps each format name to an edit of the Squire text. `Surface.format` looks a name up in
 * `changes` and passes the editor, the tool's value and whether that format is on already, so that
 * a second tap can remove it. Paragraph formats become inline styles or another block element.
 * `formatsAt` later reads the state back from those tags and styles, so both sides must agree on
 * them.
 */
import type Squire from 'squire-rte'
import { date } from '@/lib/time'
import { BLOCKS, toSurface } from './content'
import { UNCHECKED } from './formats'

const WITH_BLOCKS = `${BLOCKS}, ul, ol, table`
/** In em: the usual indent of Chinese paragraphs. */
const INDENT = 2

/** Applies a tool's format, or removes it if `isOn`. */
type Change = (editor: Squire, value: string, isOn: boolean) => unknown

function styleBlocks(editor: Squire, property: string, value: string): void {
  // Squire stops at the first block whose callback returns something truthy; `setProperty` returns
  // nothing, so the whole selection is covered. An empty value removes the property.
  editor.forEachBlock((block) => block.style.setProperty(property, value), true)
}

const blockStyle =
  (property: string): Change =>
  (editor, value, isOn) =>
    styleBlocks(editor, property, isOn ? '' : value)

function changeBlocks(editor: Squire, tag: string, keepsStyle = true): void {
  editor.modifyBlocks((content) => {
    for (const block of content.querySelectorAll<HTMLElement>(BLOCKS)) {
      // Only innermost blocks are changed. In a div around two paragraphs, the div is skipped and
      // both paragraphs are replaced; otherwise a heading could end up enclosing paragraphs, lists
      // or tables.
      if (block.querySelector(WITH_BLOCKS)) continue
      const changed = document.createElement(tag)
      if (keepsStyle) changed.style.cssText = block.style.cssText
      changed.append(...block.childNodes)
      block.replaceWith(changed)
    }
    return content
  })
}

function spaceLetters(editor: Squire, value: string): void {
  const style = `letter-spacing: ${value}`
  const spacing = { tag: 'SPAN', attributes: { class: 'spacing' } }
  // The second argument is removed before the first is added, so a new spacing replaces the old
  // one instead of nesting in it. With null, it is just removed. The class is the one
  // `splitStyles` gives to stored spacing, which makes that removable too.
  editor.changeFormat(value ? { tag: 'SPAN', attributes: { class: 'spacing', style } } : null, spacing)
}

function listAt(editor: Squire): HTMLElement | null {
  const node = editor.getSelection().startContainer
  return (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('ul, ol') ?? null
}

function indent(editor: Squire, step: number): void {
  // List items change their nesting level instead of their padding.
  if (listAt(editor)) return void (step > 0 ? editor.increaseListLevel() : editor.decreaseListLevel())
  editor.forEachBlock(({ style }) => {
    // From no padding, a step of 1 gives 2em and the next 4em. A step of -1 from 2em gives 0,
    // which removes the property, so the padding never becomes negative.
    const wanted = (parseFloat(style.paddingLeft) || 0) + step * INDENT
    style.paddingLeft = wanted > 0 ? `${wanted}em` : ''
  }, true)
}

function makeList(editor: Squire, kind: string): void {
  if (kind === 'ordered') editor.makeOrderedList()
  else editor.makeUnorderedList()
  const list = listAt(editor)
  if (!list) return
  list.style.listStyleType = kind === 'check' ? UNCHECKED : ''
  // A ticked item carries its own marker, which would override that of the list. It must go when a
  // checklist becomes a numbered or bulleted one.
  if (kind !== 'check') for (const item of list.querySelectorAll('li')) item.style.listStyleType = ''
}

/** Removes the formatting of the selection, or of the whole paragraph if nothing is selected. */
function removeFormat(editor: Squire): void {
  const isCursor = editor.getSelection().collapsed
  changeBlocks(editor, 'p', false)
  // Read again, because `changeBlocks` has just replaced the blocks that the earlier selection was
  // in.
  const range = editor.getSelection()
  // With a bare cursor, the range is widened to the paragraph's contents. Nothing in the text
  // changes here, hence the false.
  if (isCursor) editor.forEachBlock((block) => range.selectNodeContents(block), false)
  editor.removeAllFormatting(range)
  if (!isCursor) return
  // Collapse the selection, or the next input would replace it.
  const left = editor.getSelection()
  left.collapse(false)
  editor.setSelection(left)
}

function insertDivider(editor: Squire): void {
  editor.saveUndoState()
  // `toSurface` wraps the divider's placeholder image in a paragraph, so the first element is that
  // paragraph. `liftLine` takes the divider out again when the text is stored.
  const line = document.importNode(toSurface('<hr>'), true).firstElementChild
  if (line) editor.insertElement(line)
}

function clear(editor: Squire): void {
  // With the cursor where it is. Otherwise undoing would select all, and the next letter replace it.
  editor.saveUndoState()
  const all = document.createRange()
  all.selectNodeContents(editor.getRoot())
  editor.replaceWithBlankLine(all)
  // The editor leaves a second line below.
  editor.getRoot().replaceChildren(editor.getRoot().firstChild ?? '')
}

export const changes: Record<string, Change> = {
  bold: (editor, _, isOn) => (isOn ? editor.removeBold() : editor.bold()),
  italic: (editor, _, isOn) => (isOn ? editor.removeItalic() : editor.italic()),
  underline: (editor, _, isOn) => (isOn ? editor.removeUnderline() : editor.underline()),
  strike: (editor, _, isOn) => (isOn ? editor.removeStrikethrough() : editor.strikethrough()),
  script(editor, value, isOn) {
    if (value === 'sub') return isOn ? editor.removeSubscript() : editor.subscript()
    return isOn ? editor.removeSuperscript() : editor.superscript()
  },
  color: (editor, value) => editor.setTextColor(value),
  backgroundColor: (editor, value) => editor.setHighlightColor(value),
  fontSize: (editor, value) => editor.setFontSize(value),
  letterSpacing: (editor, value, isOn) => spaceLetters(editor, isOn ? '' : value),
  // Tapping the heading that is on turns it back into a paragraph; another level replaces it, as
  // "2" gives h2.
  header: (editor, value, isOn) => changeBlocks(editor, isOn ? 'p' : `h${value}`),
  align: blockStyle('text-align'),
  marginTop: blockStyle('margin-top'),
  marginBottom: blockStyle('margin-bottom'),
  lineHeight: blockStyle('line-height'),
  indent: (editor, value) => indent(editor, Number(value)),
  list: (editor, value, isOn) => (isOn ? editor.removeList() : makeList(editor, value)),
  removeFormat,
  date: (editor) => editor.insertPlainText(date('yy年m月d日'), false),
  divider: insertDivider,
  undo: (editor) => editor.undo(),
  redo: (editor) => editor.redo(),
  clear,
}
