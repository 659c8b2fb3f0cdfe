import { ensurePackages, stop } from './packages.mjs'

const DEFAULT_PORT = 5173

ensurePackages()
const { createServer } = await import('vite')
const port = Number(process.env.PORT) || DEFAULT_PORT
const server = await createServer({ server: { host: '127.0.0.1', port, strictPort: true } })
try {
  await server.listen()
} catch (error) {
  if (!/already in use/.test(String(error))) throw error
  stop(`Port ${port} is taken. Another one: PORT=${port + 1} npm start`)
}

const { accounts, password } = server.config.plugins.find(({ name }) => name === 'torvane-school-service').api
console.log(`\n  Torvane: http://127.0.0.1:${port}\n\n  Demo accounts, all with the password ${password}:`)
for (const { account, who } of accounts) console.log(`    ${account.padEnd(9)} ${who}`)
console.log()

// Closing tidies up: uploaded files lie in a temporary folder.
process.once('SIGINT', () => server.close().finally(() => process.exit()))
