export interface Answer<Row> {
  rows: Row[]
  /** How many rows there are in all; absent: no further page follows. */
  total?: number
}

/** Hears the answer, or nothing when the load has failed. */
type Hear<Row> = (answer?: Answer<Row>) => void

/**
 * Brings questions and answers together, since `completeData(rows)` doesn't say what it answers. While one
 * question is open that is clear. When a reload has overtaken a slow one, an answer belongs to the question whose
 * function ends next: a page's query ends with its answer.
 */
export class Answers<Row> {
  private readonly open = new Set<Hear<Row>>()
  private readonly unclaimed: Answer<Row>[] = []

  ask(query: Promise<unknown>, hear: Hear<Row>): void {
    // A function of its own for each question, whoever hears it.
    const question: Hear<Row> = (answer) => hear(answer)
    this.open.add(question)
    void query
      .catch((error: unknown) => console.error('The query of a list failed', error))
      .then(() => {
        if (this.open.has(question)) this.close(question, this.unclaimed.pop())
      })
  }

  /** False when nobody has asked. */
  give(answer?: Answer<Row>): boolean {
    const [question, another] = this.open
    if (!question) return false
    if (!another) this.close(question, answer)
    else if (answer) this.unclaimed.push(answer)
    return true
  }

  private close(question: Hear<Row>, answer?: Answer<Row>): void {
    this.open.delete(question)
    question(answer)
  }
}
