import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'

test.each(['build', 'start'])(
  'npm run %s stops at a service address without https://',
  (command) => {
    const env = { ...process.env, VITE_SERVICE_URL: 'school.example.org' }
    const { status, stderr } = spawnSync('node', [`scripts/${command}.mjs`], {
      env,
      encoding: 'utf8',
      timeout: 20_000,
    })
    expect([status, stderr]).toEqual([
      1,
      expect.stringMatching(/^VITE_SERVICE_URL must begin with https:.*\n$/),
    ])
  },
  30_000,
)
