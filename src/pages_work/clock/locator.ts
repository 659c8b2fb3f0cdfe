import type { PunchPlace } from '@/common/clock'
import { mayLocate, takeFix, type LocationService } from '@/common/location'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { clock, type Timer } from '@/runtime/clock'
import { place, type Fix } from '@/runtime/place'
import type { Loose } from '@/store'

type Position = Pick<Fix, 'longitude' | 'latitude'>

const RETAKE_AFTER = 60000
/** Metres from which the places are asked for again. */
const MOVEMENT = 10

/** Keeps the places near the phone up to date for one rule. */
export class Locator {
  addresList: PunchPlace[] = []
  chosen?: PunchPlace
  /** A place query is under way. */
  diffFlag = false
  /** The phone hasn't answered with a fix yet. */
  private isFixing = false
  /** A fix is being taken, or the next one is scheduled. */
  isRunning = false
  /** The phone doesn't let the app know where it is. */
  isRefused = false
  private clockinid?: Loose
  private answered?: Position
  private locationTimer?: Timer
  private turn = 0

  /** A punch has to wait: the places are being asked for, or the fix that the first ones need. */
  get isBusy(): boolean {
    return this.diffFlag || (this.isFixing && !this.chosen)
  }

  /** Places that were judged by another rule say nothing about this one. */
  reset(clockinid?: Loose) {
    this.clockinid = clockinid
    this.turn++
    clock.clearTimeout(this.locationTimer)
    this.isRunning = this.isFixing = this.diffFlag = false
    this.show([])
  }

  async getLocation(phone: LocationService) {
    if (!this.clockinid) return
    const turn = ++this.turn
    clock.clearTimeout(this.locationTimer)
    this.isRunning = this.isFixing = true
    this.diffFlag = false
    const isAllowed = await mayLocate(phone)
    if (turn !== this.turn) return
    this.isRefused = !isAllowed
    const fix = isAllowed && (await takeFix(phone, Boolean(this.answered)))
    if (turn !== this.turn) return
    this.isFixing = false
    this.isRunning = Boolean(fix)
    if (!fix) return
    this.locationTimer = clock.setTimeout(() => void this.getLocation(phone), RETAKE_AFTER)
    if (!this.addresList.length || this.hasMoved(fix)) await this.clockinGetLocation(fix, turn)
  }

  private hasMoved({ latitude, longitude }: Position): boolean {
    const last = this.answered
    return (
      !last || Math.round(place.getDistance(last.latitude, last.longitude, latitude, longitude)) >= MOVEMENT
    )
  }

  private async clockinGetLocation(fix: Position, turn: number) {
    this.diffFlag = true
    const query = { clockinid: this.clockinid, lng: fix.longitude, lat: fix.latitude }
    const reply = await api.clockinGetLocation<PunchPlace[]>(query)
    if (turn !== this.turn) return
    this.diffFlag = false
    toast(reply.msg?.replace('此key', ''))
    this.show(succeeded(reply) && Array.isArray(reply.data) ? reply.data : [])
    this.answered = fix
  }

  private show(places: PunchPlace[]) {
    this.addresList = places
    this.chosen = places[0]
  }
}
