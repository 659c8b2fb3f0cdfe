import type { PunchPlace } from '@/common/clock-in'
import { mayLocate, takeFix, type LocationService } from '@/common/location'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { clock, type Timer } from '@/runtime/clock'
import { place, type Fix } from '@/runtime/place'
import type { Loose } from '@/store'

type Position = Pick<Fix, 'longitude' | 'latitude'>

const RETAKE_AFTER = 60000
/** In metres. After moving this far, the places are loaded again. */
const MOVEMENT = 10

/** Keeps the list of places near the phone up to date, for one rule. */
export class Locator {
  addresList: PunchPlace[] = []
  chosen?: PunchPlace
  /** Whether places are being loaded. */
  diffFlag = false
  /** Whether the phone hasn't reported its position yet. */
  private isFixing = false
  /** Whether the position is being read, or will be read again. */
  isRunning = false
  /** Whether the app isn't allowed to read the position. */
  isRefused = false
  private clockinid?: Loose
  private answered?: Position
  private locationTimer?: Timer
  private turn = 0

  /** Whether punching has to wait, as the places or the position are still being loaded. */
  get isBusy(): boolean {
    return this.diffFlag || (this.isFixing && !this.chosen)
  }

  /** Removes the places if the rule has changed, as they were checked against the old one. */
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
