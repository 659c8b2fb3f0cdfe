/** Guards one kind of request: a reply resolves to nothing when a newer request has gone out since. */
export function latestOnly() {
  let latest: Promise<unknown> | undefined
  return async <Reply>(request: Promise<Reply>): Promise<Reply | undefined> => {
    latest = request
    const reply = await request
    return latest === request ? reply : undefined
  }
}
