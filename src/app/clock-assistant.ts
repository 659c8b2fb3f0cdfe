// "辅助打卡": after each sign-in, reminds staff to clock in, or does it for them if the rule allows it.
import {
  ALREADY_PUNCHED,
  calcClockIndex,
  ON_DUTY,
  punchesOfToday,
  punchRecord,
  rulesOfNow,
  slotsOf,
  timeToMinutes,
  type Corner,
  type PunchPlace,
  type Rule,
  type Slot,
} from '@/common/clock-in'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { date } from '@/lib/time'
import { requestPermissionAsync } from '@/lib/uniapi'
import { empty, parse } from '@/lib/utils'
import { place, type Fix } from '@/runtime/place'
import { $uStore, state } from '@/store'
import type { App } from './app'
import { isOnLeave } from './clock-leave'
import { isInRange } from './clock-range'

/**
 * Also serves as a signal: `start` punches only if the text ends with this, and `doneText`
 * replaces part of it. The wordings must change together.
 */
const DUE = '可打卡!'
const FIX_AGE = 10000

/**
 * "08:00可打卡!" becomes "08:00已打卡!". A text about being late doesn't contain the phrase and stays as
 * it is.
 */
const doneText = (text: string) => text.replace('可打卡', '已打卡')
const memberCode = () => state.vuex_user.userInfo?.uniquecode

function isClockPage(): boolean {
  return String(state.vuex_device.route ?? '').startsWith('/pages_work/clock')
}

/**
 * Only the latest message is stored, so a text counts as new again once another has replaced it.
 */
function wasStoredToday(content: string): boolean {
  const last = parse<{ content?: string; payload?: { datetime?: string } }>(state.vuex_user.clockmessage, {})
  return last.content === content && last.payload?.datetime === date('yy-mm-dd')
}

/** The text of the reminder; '' if it isn't time yet. */
export function reminderText({ clocktype, time }: Slot, now = date('hh:ii')): string {
  // In the exact minute the difference is 0, which is already late for clocking in but still too
  // early for clocking out.
  const after = timeToMinutes(now) - timeToMinutes(time)
  if (clocktype === ON_DUTY) return after < 0 ? time + DUE : `已迟到，${time}未打卡!`
  return after > 0 ? time + DUE : ''
}

/**
 * Handles one slot for one member: it either shows the reminder at once or watches positions until
 * it can punch, has to remind, or is ended.
 */
class Errand {
  /**
   * Kept from the start, so that a reply arriving after another member signs in isn't stored or
   * shown as theirs.
   */
  private readonly member = memberCode()
  /** The last position that was handled, as JSON. */
  private location1 = ''
  /** Handles one position at a time. Otherwise, a second punch's "已打卡" could hide the message about the first. */
  private queue = Promise.resolve()

  constructor(
    private readonly app: App,
    private readonly signal: AbortSignal,
    private readonly rule: Rule,
    private readonly slot: Slot,
    private readonly text: string,
  ) {}

  async start() {
    // A rule that asks for a photo, or a text saying that the member is late, leads only to a
    // message. Permission isn't requested in those cases.
    const mayPunch = empty(this.rule.photoable) && this.text.endsWith(DUE)
    if (mayPunch && (await this.mayWatch())) this.watchPosition()
    else this.clockMessage(this.text)
  }

  private async mayWatch(): Promise<boolean> {
    if (!this.app.checkLocation()) return false
    // A failed request counts as a refusal, and `start` then falls back to the reminder.
    return requestPermissionAsync('location').then(
      ({ code }) => code === 1,
      () => false,
    )
  }

  private watchPosition() {
    // The run may have ended while permission was being requested. The abort event would then have
    // fired already, and nothing would stop a watch begun now.
    if (this.signal.aborted) return
    const onFix = (fix: Fix) => (this.queue = this.queue.then(() => this.takeFix(fix)))
    const stop = place.watch(onFix, () => this.clockMessage(this.text), { maximumAge: FIX_AGE })
    this.signal.addEventListener('abort', stop)
  }

  private async takeFix({ longitude, latitude, accuracy }: Fix) {
    if (this.signal.aborted || isClockPage()) return this.end()
    const fix = { longitude, latitude }
    this.app.getAccurace(fix)
    // Without this, a phone lying still outside the range would send the same refused punch again
    // and again.
    if (JSON.stringify(fix) === this.location1) return
    this.location1 = JSON.stringify(fix)
    // Clocking out depends on the place only if the rule sets `downlocation`; otherwise any
    // position will do.
    const needsPlace = this.slot.clocktype === ON_DUTY || !empty(this.rule.downlocation)
    if (!needsPlace || isInRange(fix, this.rule.location)) return this.punch(fix)
    // The position is inaccurate, so the phone may still be at the school.
    if (place.isApproximate({ accuracy })) this.clockMessage(this.text)
    else this.end()
  }

  private async punch({ longitude: lng, latitude: lat }: Corner) {
    const places = await api.clockinGetLocation<PunchPlace[]>({ lng, lat, clockinid: this.rule.id })
    // Checked again after the wait, because the next call records a punch that this code can't
    // take back.
    if (this.signal.aborted) return
    const here = succeeded(places) && places.data?.[0]
    if (!here) return this.clockMessage(this.text)
    // A punch the service already has is stored as done without a notice. If the service finds the
    // position out of range, there is no message and the watch continues, so a later position can
    // still succeed. After any other failure the member is reminded to punch.
    const reply = await api.clockinfoAdd(punchRecord(this.rule, this.slot, here))
    if (succeeded(reply)) this.clockMessage(doneText(this.text))
    else if (reply.msg === ALREADY_PUNCHED) this.clockMessage(doneText(this.text), false)
    else if (reply.msg !== '不在打卡位置范围内') this.clockMessage(this.text)
  }

  /** Notifies the member, but with the same text only once a day. */
  private clockMessage(content: string, notify = true, title = '打卡提示') {
    if (isClockPage() || memberCode() !== this.member) return this.end()
    // Returns without ending the run, so a watch can still punch after its reminder was shown
    // earlier today.
    if (wasStoredToday(content)) return
    const payload = { page: '/pages_work/clock/index', datetime: date('yy-mm-dd') }
    // Stored before the notice is sent: if sending fails, the error is dropped and a later run
    // with this text won't try again.
    $uStore('vuex_user.clockmessage', { content, title, payload })
    this.end()
    if (notify) this.app.createPushMessage({ title, content }, payload).catch(() => undefined)
  }

  /** Ends this run, unless a newer one has replaced it. */
  private end() {
    if (!this.signal.aborted) this.app.clearWatch()
  }
}

/**
 * Picks the slot that is due and hands it to an `Errand`. `isWanted` is asked again after each
 * request, since the member may meanwhile sign out, open the clock page or start a newer run.
 */
export async function assist(app: App, signal: AbortSignal, callback?: (rule: Rule) => void): Promise<void> {
  const isWanted = () => !signal.aborted && state.vuex_user.clockable && memberCode() && !isClockPage()
  if (!isWanted()) return
  const [rule] = (await rulesOfNow()) ?? []
  if (!rule || !isWanted()) return
  callback?.(rule)
  const punches = await punchesOfToday({ clockinid: rule.id })
  // Without a list of punches, someone who has already clocked in might be reminded, so the run
  // stops.
  if (!punches || !isWanted()) return
  const timeArr = slotsOf(rule.times, punches)
  const slot = timeArr[calcClockIndex(timeArr)]
  const text = slot && reminderText(slot)
  // Only the "已打卡" text stops the run here. A stored reminder doesn't, because the punch may still
  // be outstanding. The leave request comes after the local checks, so that it is made only when
  // needed.
  if (!text || wasStoredToday(doneText(text)) || (await isOnLeave(slot)) || !isWanted()) return
  await new Errand(app, signal, rule, slot, text).start()
}
