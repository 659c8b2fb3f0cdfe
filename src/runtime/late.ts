type Load = () => Promise<unknown>
type Call = (this: unknown, ...values: unknown[]) => unknown

/** Only asynchronous functions can be loaded on demand. */
type Late<Part> = {
  [
    Name in keyof Part as Part[Name] extends (...values: never[]) => Promise<unknown> ? Name : never
  ]: Part[Name]
}

const waiting = new Set<Load>()

/**
 * The functions of a part that the first screen does without: `const { a, b } = late(() => import('./part'))`.
 * It is fetched with the first call of any of them.
 */
export function late<Part extends object>(load: () => Promise<Part>): Late<Part> {
  waiting.add(load)
  let loading: Promise<Part> | undefined
  // Calls share one import, so that they run in the order in which they were made.
  const fetchPart = () =>
    (loading ??= load().catch((error) => {
      loading = undefined
      throw error
    }))
  const caller = (name: string): Call =>
    async function (...values) {
      const part = await fetchPart().catch(() => {
        throw { errMsg: `${name}:fail this part of the app could not be loaded` }
      })
      return (Reflect.get(part, name) as Call).apply(this, values)
    }
  return new Proxy({} as Late<Part>, { get: (_, name) => caller(String(name)) })
}

/** Registers other code to be loaded once the first screen is open, as most other screens need it. */
export function ahead(load: () => Promise<unknown>): void {
  waiting.add(load)
}

/** Loads all code that was left out of the first screen, so that it works offline later. */
export async function fetchAhead(): Promise<void> {
  for (const load of waiting) await load().catch(() => undefined)
}
