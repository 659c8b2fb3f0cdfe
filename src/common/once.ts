const running = new Set<string>()

/** Ignores a tap while the same action is under way: on a slow line, a second one would repeat it or take it back. */
export async function once<Result>(action: string, work: () => Promise<Result>): Promise<Result | undefined> {
  if (running.has(action)) return undefined
  running.add(action)
  try {
    return await work()
  } finally {
    running.delete(action)
  }
}
