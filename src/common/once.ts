/** Protects an action against double taps: `await once(`like ${id}`, () => api.like({ id }))`. */
const running = new Set<string>()

/** Ignores a tap while the same action is still running. On a slow line, a second tap would repeat or undo it. */
export async function once<Result>(action: string, work: () => Promise<Result>): Promise<Result | undefined> {
  if (running.has(action)) return undefined
  running.add(action)
  try {
    return await work()
  } finally {
    running.delete(action)
  }
}
