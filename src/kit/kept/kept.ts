/** Connects forms that keep unsent text with the page or panel that contains them. */
import { shallowReactive, type ComponentPublicInstance } from 'vue'
import type { PageRecord } from '@/runtime/pages/types'
import { clock } from '@/runtime/clock'

/** A line above a form, with its text and buttons. */
export interface KeptNotice {
  text: string
  actions: { text: string; run: () => void }[]
}

/** A panel that contains a form. */
export interface FormPanel {
  shut(): void
}

export interface KeptForm {
  page?: PageRecord
  notice?: KeptNotice
  /** The panel that contains the form, once it is open. */
  panel?: FormPanel
  /** Whether the form is being sent, and can't be changed meanwhile. */
  isLocked?: boolean
  /** Whether the form was registered just now. If a panel opens at the same time, it contains the form. */
  isOpening: boolean
  /** Called when the user closes that panel. */
  onPanelClosed(): void
}

type Part = Pick<ComponentPublicInstance, '$parent'>

const forms = shallowReactive(new Map<object, KeptForm>())

export function addKept(form: object, parts: Pick<KeptForm, 'page' | 'onPanelClosed'>): KeptForm {
  const kept = shallowReactive<KeptForm>({ ...parts, panel: forms.get(form)?.panel, isOpening: true })
  forms.set(form, kept)
  clock.setTimeout(() => (kept.isOpening = false), 0)
  return kept
}

export function removeKept(form: object): void {
  forms.delete(form)
}

/** Called by components in a panel when it opens. Several of them may keep parts of the same form. */
export function findPanel(part: Part | null, panel: FormPanel): void {
  const kept = part && forms.get(part)
  if (kept?.isOpening) kept.panel = panel
  if (part && (!kept || kept.isOpening)) findPanel(part.$parent, panel)
}

const bothOf = (one: KeptNotice, other: KeptNotice): KeptNotice => ({
  text: one.text,
  actions: one.actions.map(({ text, run }, at) => ({
    text,
    run: () => {
      run()
      other.actions[at]?.run()
    },
  })),
})

const formsIn = (page?: PageRecord, panel?: object): KeptForm[] =>
  [...forms.values()].filter((kept) => (panel ? kept.panel === panel : !kept.panel && kept.page === page))

/** Whether a form on this page or panel is being sent. */
export const isLocked = (page?: PageRecord, panel?: object): boolean =>
  formsIn(page, panel).some((kept) => kept.isLocked)

/** The lines to show on a page or panel. Forms with the same text share one. */
export function noticesIn(page?: PageRecord, panel?: object): KeptNotice[] {
  const notices = new Map<string, KeptNotice>()
  for (const { notice } of formsIn(page, panel)) {
    if (!notice) continue
    const same = notices.get(notice.text)
    notices.set(notice.text, same ? bothOf(same, notice) : notice)
  }
  return [...notices.values()]
}

export function panelClosed(panel: object): void {
  for (const kept of forms.values()) if (kept.panel === panel) kept.onPanelClosed()
}
