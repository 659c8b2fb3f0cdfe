/** The values of the form for extensions, and its request. */
import type { AttachItem } from '@/kit/attach/item'
import { getServerUnixTime } from '@/lib/time'
import { empty, toText, type Row } from '@/lib/utils'
import { isSameAnnex, writeAnnex } from './annex'
import {
  BAD_UNCOUNTED,
  durationCode,
  isSet,
  isWellFormed,
  lengthFault,
  numberPart,
  positionsOf,
} from './duration'
import { withoutEmpty, type LeaveRecord, type LeaveRow } from './record'
import { withReport } from './temperature'

type ExtensionForm = ReturnType<typeof extensionForm>

/** The form's values: empty, or those of the extension to edit. */
export function extensionForm(edited?: LeaveRow) {
  return {
    unitday: edited?.durationtext2.includes('天') ?? true,
    duration2: positionsOf(edited?.duration2),
    durationno2: positionsOf(edited?.durationno2),
    num2: empty(edited?.num2) ? '' : toText(edited?.num2),
    teach2: toText(edited?.teach2),
    reason2: toText(edited?.reason2),
    temperature: '',
  }
}

/** The request's fields, or the message if the form isn't valid. */
export function extensionRequest(
  leave: LeaveRow,
  form: ExtensionForm,
  annexList: AttachItem[],
): Row | string {
  const fault = lengthFault(form.duration2, '续假')
  if (fault) return fault
  const durationno2 = isSet(form.durationno2) ? form.durationno2.join('.') : ''
  if (!empty(durationno2) && !isWellFormed(durationno2)) return BAD_UNCOUNTED
  const { num2, teach2, reason2, temperature } = form
  const fields = withoutEmpty({
    ...leave,
    duration: numberPart(leave.duration),
    duration2: durationCode(form.duration2, form.unitday),
    durationno2,
    num2,
    teach2,
    reason2,
    temperature:
      temperature && !empty(leave.temperature) && withReport(leave, getServerUnixTime(), temperature),
    annex: writeAnnex(annexList),
  })
  // When editing, a cleared field has to be sent as well.
  return { ...(!empty(leave.durationno2) && { durationno2 }), ...fields }
}

/** Whether a stored leave has the extension that was sent. Temperatures get another time with each attempt. */
export const holdsExtension = (leave: LeaveRecord, sent: Row): boolean =>
  empty(sent.temperature) &&
  (['duration2', 'durationno2', 'num2', 'teach2', 'reason2'] as const).every(
    (name) => toText(leave[name] || '') === toText(sent[name] || ''),
  ) &&
  isSameAnnex(leave.annex, sent.annex)
