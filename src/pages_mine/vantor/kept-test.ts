/** Stores each heart rate as it arrives, so that a running test survives a reload, or the system closing the app. */
import { signOutCount, typedItem } from '@/common/forms/typed-items'
import { currentMember } from '@/lib/http'
import { isRecord } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'
import type { Targets } from './targets'

export type TimedRate = [second: number, rate: number]

interface RunningTest {
  targets: Targets
  devices: string[]
  /** In seconds. The time on the test's clock. */
  time: number
  isPaused: boolean
}

interface Part extends RunningTest {
  /** When it was stored. */
  at: number
  rates: TimedRate[]
}

export type KeptTest = ReturnType<typeof keepTest>

/** In ms. After a longer break nobody is running any more, so the test waits for a tap. */
const LONG_BREAK = 15 * 60_000

/** How many heart rates an item contains. Only the last item is written again, so storing isn't slower after an hour. */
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

/** Finds an unfinished test of the member. */
export function findKeptTest(): Part | undefined {
  const parts = partsOf(currentMember())
  const last = parts.at(-1)
  // A test that has lasted less than a second isn't worth keeping.
  if (!last?.time) return undefined
  const isPaused = last.isPaused || clock.now() - last.at > LONG_BREAK
  return { ...last, isPaused, rates: parts.flatMap((part) => part.rates) }
}

/** Starts storing a test, replacing any earlier one, or continues storing the one that was found. */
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
    /** Called when the test was saved or discarded. */
    end() {
      isOver = true
      forget(member)
    },
  }
}
