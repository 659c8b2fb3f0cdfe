/** Thrown when the user cancelled the opening of a page. Not an error. */
export class GivenUp extends Error {}

interface Running {
  address: string
  rank: number
  giveUp(reason: string): void
  ended: Promise<void>
}

/**
 * Lets one page open at a time. On a slow network, the last tap counts: it cancels the page that is still loading,
 * unless that one changes more of the stack, as a return to the sign-in page does.
 */
export class Turn {
  private running?: Running

  get isTaken(): boolean {
    return this.running !== undefined
  }

  isOpening(address: string): boolean {
    return this.running?.address === address
  }

  /** Cancels the page that is being opened. Returns false if there is none. */
  giveUp(reason: string): boolean {
    const { running } = this
    this.running = undefined
    running?.giveUp(reason)
    return running !== undefined
  }

  async take<T, R>(
    address: string,
    rank: number,
    load: () => Promise<T>,
    open: (loaded: T) => R,
  ): Promise<R> {
    while (this.running && this.running.rank > rank) await this.running.ended
    this.giveUp(`"${address}" was opened instead`)

    let end = () => {}
    const ended = new Promise<void>((resolve) => (end = resolve))
    try {
      const loaded = await new Promise<T>((resolve, reject) => {
        this.running = { address, rank, ended, giveUp: (reason) => reject(new GivenUp(reason)) }
        load().then(resolve, reject)
      })
      return open(loaded)
    } finally {
      if (this.running?.ended === ended) this.running = undefined
      end()
    }
  }
}
