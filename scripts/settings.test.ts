import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'

test.each([
  ['build', 'VITE_SERVICE_URL', 'school.example.org'],
  ['start', 'VITE_SERVICE_URL', 'school.example.org'],
  ['build', 'VITE_API_URL', 'school.example.org/api'],
  ['build', 'VITE_SOCKET_URL', 'https://school.example.org/socket'],
  ['build', 'VITE_SOFTNAME', 'Dorimel'],
])(
  'npm run %s stops at a mistyped %s',
  (command, name, value) => {
    const { status, stderr } = spawnSync('node', [`scripts/${command}.mjs`], {
      env: { ...process.env, [name]: value },
      encoding: 'utf8',
      timeout: 20_000,
    })
    expect([status, stderr]).toEqual([
      1,
      expect.stringMatching(new RegExp(`^${name} must .*, unlike "${value}"\\.\n$`)),
    ])
  },
  30_000,
)
