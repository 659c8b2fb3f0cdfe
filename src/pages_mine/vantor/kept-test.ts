/** The running test outlasts a reload, and an app that the system ends: each heart rate is stored as it comes. */
import { signOutCount, typedItem } from '@/common/typed-items'
import { currentMember } from '@/lib/http'
import { isRecord } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'
import type { Targets } from './targets'

export type TimedRate = [second: number, rate: number]

interface RunningTest {
  targets: Targets
  devices: string[]
  /** Seconds on its clock. */
  time: number
  isPaused: boolean
}

interface Part extends RunningTest {
  /** When it was stored. */
  at: number
  rates: TimedRate[]
}

export type KeptTest = ReturnType<typeof keepTest>

/** In ms. By then nobody is running any more, so the test waits for a tap. */
const LONG_BREAK = 15 * 60_000

/** Rates in one item. Only the last item is written anew, so a sample costs no more after an hour. */
const PART_SIZE = 60

const itemOf = (member: string, part: number) => typedItem(member, 'sports-test', String(part))

const isPart = (value: unknown): value is Part => isRecord(value) && Array.isArray(value.rates)

function partsOf(member: string, from = 0): Part[] {
  const part = storage.get(itemOf(member, from))
  return isPart(part) ? [part, ...partsOf(member, from + 1)] : []
}

function forget(member: string): void {
  partsOf(member).forEach((_, part) => storage.remove(itemOf(member, part)))
}

/** The member's test that was under way. */
export function findKeptTest(): Part | undefined {
  const parts = partsOf(currentMember())
  const last = parts.at(-1)
  // Before its first second is over, a test may be left like any page.
  if (!last?.time) return undefined
  const isPaused = last.isPaused || clock.now() - last.at > LONG_BREAK
  return { ...last, isPaused, rates: parts.flatMap((part) => part.rates) }
}

/** Keeps a new test in place of an older one, or goes on with the one that was found. */
export function keepTest({ rates: former = [], ...test }: RunningTest & Partial<Part>) {
  const member = currentMember()
  const signOuts = signOutCount()
  const rates = [...former]
  let isOver = !member
  if (!rates.length) forget(member)

  function store(): void {
    if (isOver || signOuts !== signOutCount()) return
    const part = Math.floor(Math.max(rates.length - 1, 0) / PART_SIZE)
    storage.set(itemOf(member, part), { ...test, at: clock.now(), rates: rates.slice(part * PART_SIZE) })
  }

  return {
    add(rate: TimedRate) {
      rates.push(rate)
      test.time = rate[0]
      store()
    },
    update(state: Partial<RunningTest>) {
      Object.assign(test, state)
      store()
    },
    /** The test was saved or given up. */
    end() {
      isOver = true
      forget(member)
    },
  }
}
