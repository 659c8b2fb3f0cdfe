/** A listener. It is called once with false if another one is already registered. */
export type Listener<Report> = (report: Report | false) => void

const registered = new Set<string>()

/** Registers the only listener for a kind of report. Returns false if there already is one. */
export function claim(kind: string, callback: Listener<never>): boolean {
  if (!registered.has(kind)) return Boolean(registered.add(kind))
  console.warn(`The Bluetooth ${kind} listener is already registered`)
  callback(false)
  return false
}
