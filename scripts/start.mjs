import { ensurePackages, stop } from './packages.mjs'

const DEFAULT_PORT = 5173
/** The address to listen on. With `HOST=0.0.0.0`, phones in the same network can open the app. */
const HOST = process.env.HOST || '127.0.0.1'
const OWN_ADDRESS = HOST === '0.0.0.0' ? '127.0.0.1' : HOST
const PARENTS_EDITION = 'Dorrimel'
const SERVICE_PLUGIN = 'torvane-school-service'

ensurePackages()
const { createServer, loadConfigFromFile, mergeConfig } = await import('vite')
const { checkSettings } = await import('./settings.mjs')
checkSettings('development')

/** Starts the app together with the demo school, or connected to the service that the settings name. */
async function serveApp(port) {
  const server = await createServer({ server: { host: HOST, port, strictPort: true } })
  return server.listen().catch((error) => {
    if (!/already in use/.test(String(error))) throw error
    stop(`Port ${port} is taken. Another one: PORT=${port + 2} npm start`)
  })
}

/** Starts the parents' edition on the next port. A proxy leads its requests to the school of the app. */
async function serveParents(appPort, { define }, paths) {
  const { config } = await loadConfigFromFile({ command: 'serve', mode: 'development' })
  const plugins = config.plugins.filter(({ name }) => name !== SERVICE_PLUGIN)
  const proxy = { [paths]: { target: `http://${OWN_ADDRESS}:${appPort}`, ws: true } }
  const server = await createServer(
    mergeConfig(
      { ...config, plugins },
      {
        configFile: false,
        // A cache of its own, as the two servers would overwrite each other's prebundled packages.
        cacheDir: 'node_modules/.vite-parents',
        logLevel: 'warn',
        define: { ...define, 'import.meta.env.VITE_SOFTNAME': JSON.stringify(PARENTS_EDITION) },
        server: { host: HOST, port: appPort + 1, proxy },
      },
    ),
  )
  return server.listen()
}

const port = Number(process.env.PORT) || DEFAULT_PORT
const app = await serveApp(port)
const { accounts, password, paths } = app.config.plugins.find(({ name }) => name === SERVICE_PLUGIN).api
const parents = await serveParents(port, app.config, paths)
const { VITE_API_URL, VITE_SERVICE_URL, VITE_SOFTNAME } = app.config.env
/** The address of a real school's service, if `.env.local` or the environment sets one. */
const service = VITE_API_URL || VITE_SERVICE_URL

function announce(title, server, members) {
  const { local, network } = server.resolvedUrls
  console.log(`\n  ${title}: ${[...local, ...network].join('  ')}`)
  for (const { account, who } of service ? [] : members) console.log(`    ${account.padEnd(9)} ${who}`)
}

const ownEdition = VITE_SOFTNAME || 'Torvane'
announce(
  ownEdition,
  app,
  accounts.filter(({ edition = ownEdition }) => edition === ownEdition),
)
announce(
  "The parents' edition, at the same school",
  parents,
  accounts.filter(({ edition }) => edition === PARENTS_EDITION),
)
console.log(
  service
    ? `\n  Connected to ${service}, as your settings say: sign in with an account of that school.\n`
    : `\n  Connected to the demo school. Every account has the password ${password}\n`,
)

// Closing the servers also deletes the temporary folder with the uploaded files.
process.once('SIGINT', () => Promise.allSettled([parents.close(), app.close()]).then(() => process.exit()))
