import { afterAll } from 'vitest'

// A toast that outlasts its test would fade after the file's end, when there is no browser any more.
if ('happyDOM' in globalThis)
  afterAll(async () => {
    const { board } = await import('../src/runtime/feedback/board.ts')
    Object.assign(board, { toast: undefined, news: undefined })
  })
