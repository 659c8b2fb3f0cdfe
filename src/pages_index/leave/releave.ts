/** The values of the form for extensions, and its request. */
import type { AttachItem } from '@/kit/attach/item'
import { getServerUnixTime } from '@/lib/time'
import { empty, toText, type Row } from '@/lib/utils'
import { writeAnnex } from './annex'
import { durationCode, lengthFault, lengthOf, numberPart, uncountedCode } from './duration'
import { withoutEmpty, type LeaveRow } from './record'
import { withReport } from './temperature'

type ExtensionForm = ReturnType<typeof extensionForm>

/** The form's values: empty, or those of the extension to edit. */
export function extensionForm(edited?: LeaveRow) {
  return {
    length: lengthOf(edited?.duration2, edited?.durationno2),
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
  const { length, num2, teach2, reason2, temperature } = form
  const fault = lengthFault(length, '续假')
  if (fault) return fault
  const durationno2 = uncountedCode(length.durationno)
  const fields = withoutEmpty({
    ...leave,
    duration: numberPart(leave.duration),
    duration2: durationCode(length.duration, length.unitday),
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
