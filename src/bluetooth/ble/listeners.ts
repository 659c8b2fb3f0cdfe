/** Gets false, once, when another listener is already registered. */
export type Listener<Report> = (report: Report | false) => void

const registered = new Set<string>()

/** Each kind of report has one listener per run; true for the first to ask. */
export function claim(kind: string, callback: Listener<never>): boolean {
  if (!registered.has(kind)) return Boolean(registered.add(kind))
  console.warn(`The Bluetooth ${kind} listener is already registered`)
  callback(false)
  return false
}
