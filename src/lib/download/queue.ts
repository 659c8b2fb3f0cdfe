import { GIVEN_UP, type Task } from './transfer'

/** The options of a download, passed to the start callback. */
export interface TaskParameters {
  url: string
  fileName: string
  /** The absolute path of the folder. */
  filePath: string
  headers?: Record<string, string>
  tag?: string
}

interface Place {
  parameters: TaskParameters
  start(): void
  running?: Task
  started: boolean
  cancelled: boolean
}

/** How many downloads run at once. On a bad network, one at a time is faster than two. */
let maxTasker = 1
let line: Place[] = []

export function setMostAtOnce(count: number): void {
  maxTasker = Math.max(1, count)
  startNext()
}

function startNext(): void {
  for (const place of line.slice(0, maxTasker)) {
    if (place.started) continue
    place.started = true
    place.start()
  }
}

/** Waits for its turn, then runs `work`. */
export async function inLine<T>(
  parameters: TaskParameters,
  work: (onTask: (task: Task) => void) => Promise<T>,
): Promise<T> {
  const place: Place = { parameters, start: () => undefined, started: false, cancelled: false }
  const turn = new Promise<void>((resolve) => (place.start = resolve))
  line.push(place)
  startNext()
  try {
    await turn
    if (place.cancelled) throw { url: parameters.url, message: GIVEN_UP, errMsg: GIVEN_UP }
    return await work((task) => {
      place.running = task
      if (place.cancelled) task.abort()
    })
  } finally {
    line = line.filter((other) => other !== place)
    startNext()
  }
}

function cancel(place: Place): void {
  place.cancelled = true
  place.running?.abort()
  place.start()
}

export function cancelRunning(): void {
  line.filter((place) => place.started).forEach(cancel)
}

/** Cancels the downloads with this tag, or all of them without one. */
export function cancelTagged(tag?: string): void {
  line.filter((place) => tag === undefined || place.parameters.tag === tag).forEach(cancel)
}

export function tasks(): TaskParameters[] {
  return line.map((place) => place.parameters)
}
