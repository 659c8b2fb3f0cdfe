import { spawn } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from './figure.ts'
import { median } from './figure.ts'

const ROUNDS = 3
const PORT = 5209

/** The time from `npm start` to the first answer, on a machine where it has run before. */
export default async function startTime(): Promise<Figure[]> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) times.push(await startOnce())
  return [{ what: 'Start of the development server', value: median(times), unit: 'ms', budget: 3000 }]
}

async function startOnce(): Promise<number> {
  const started = performance.now()
  const server = spawn(process.execPath, ['scripts/start.mjs'], {
    env: { ...process.env, PORT: String(PORT) },
  })
  const ended = new Promise((resolve) => server.on('exit', resolve))
  try {
    while (!(await answers())) {
      if (server.exitCode !== null) throw new Error('The server did not start')
      await wait(10)
    }
    return performance.now() - started
  } finally {
    server.kill()
    await ended
  }
}

async function answers(): Promise<boolean> {
  const response = await fetch(`http://127.0.0.1:${PORT}/`).catch(() => undefined)
  return response?.ok ?? false
}
