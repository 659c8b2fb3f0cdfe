/*
 * Tests which elements open layers put out of reach and where the focus goes when something
 * closes. Each test gets a fresh body, but the module's own state, such as the control used last,
 * carries over.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { cover, isTyping, keepUncovered, returnTo, usedControl } from './focus'

beforeEach(() => {
  document.body.innerHTML =
    '<main><button>open</button><input></main><div id="panel"><button>ask</button></div><div id="dialog"></div><div id="toast"></div>'
})

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!
const outOfReach = () => [...document.body.children].map((element) => (element as HTMLElement).inert ?? false)

it('keeps what lies below the open layers out of reach, whichever closes first', () => {
  keepUncovered(find('#toast'))
  const dialog = find('#dialog')
  dialog.remove()
  const closePanel = cover(find('#panel button'))
  // With the dialog detached, these are `main`, the panel and the toast. The panel holds the layer
  // and the toast is exempt, so only `main` is covered.
  expect(outOfReach()).toEqual([true, false, false])
  document.body.append(dialog)
  const closeDialog = cover(dialog)
  expect(outOfReach()).toEqual([true, true, false, false])
  closePanel()
  // The dialog's cover still lists `main` and the panel, so closing the panel's frees neither.
  expect(outOfReach()).toEqual([true, true, false, false])
  closeDialog()
  expect(outOfReach()).toEqual([false, false, false, false])
})

it('leads back to the control that was tapped, though Safari gives it no focus', () => {
  const [button, asked] = [find('main button'), find('#panel button')]
  button.click()
  const opener = usedControl()
  asked.focus()
  returnTo(opener, find('#panel'))
  expect(document.activeElement).toBe(button)
  asked.focus()
  // The focus is in the panel, not in the closing dialog, so it counts as moved elsewhere and
  // stays.
  returnTo(opener, find('#dialog'))
  expect(document.activeElement).toBe(asked)
})

it("doesn't bring the phone's keyboard back", () => {
  const field = find('input')
  const hasFinger = vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  returnTo(field)
  expect([document.activeElement, isTyping()]).toEqual([document.body, false])
  hasFinger.mockReturnValue({ matches: false } as MediaQueryList)
  returnTo(field)
  expect(document.activeElement).toBe(field)
})

it('goes on at the nearest control when its own is gone, but in no field', () => {
  const gone = document.body.appendChild(document.createElement('button'))
  const row = [find('#panel button'), find('main button'), find('input'), gone]
  // The test DOM has no layout; without a box, each control would count as out of use.
  vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([new DOMRect()] as never)
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    // The removed button starts at 300. The gaps are 10 to the input, 110 to the button in `main`
    // and 210 to the panel's, so the nearest is skipped as a text field.
    return new DOMRect(100 * row.indexOf(this), 0, 90, 10)
  })
  gone.click()
  gone.remove()
  returnTo(gone)
  expect(document.activeElement).toBe(find('main button'))
})
