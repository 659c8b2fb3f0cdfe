import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { loadEnv, type Plugin, type PreviewServer, type ProxyOptions, type ViteDevServer } from 'vite'
import { ACCOUNTS, PASSWORD } from './seed/index.ts'
import type { School } from './school.ts'
import { pages } from './core/routes.ts'
import { SchoolService } from './core/service.ts'
import { SETTINGS } from './settings.ts'

/** The first folders in names such as "GET /docs/teacher". */
const PAGES = [...pages.keys()].map((name) => name.split('/')[1])
/** What the app asks a service for. Without `/control/`, which only this machine may use. */
const PATHS = `^/(${['api', 'socket', 'uploads', 'template', 'obs', ...PAGES].join('|')})\\b`

/**
 * Passes requests on to a real school's service. To it, they seem to come from its own host, as many services refuse
 * others.
 */
const passOn = (target: string): ProxyOptions => ({
  target,
  ws: true,
  changeOrigin: true,
  headers: { origin: new URL(target).origin },
  // Vite logs the address of a failed request, and some have a password in their query.
  configure: (proxy) => proxy.on('error', (_, request) => (request.url = request.url?.split('?')[0])),
})

const asDefine = (settings: [string, string][]) =>
  Object.fromEntries(settings.map(([name, value]) => [`import.meta.env.${name}`, JSON.stringify(value)]))

/**
 * Adds the demo school to the dev server and to the preview of a build, on the same port as the app. If the settings
 * name a real school's service, that one answers in its place.
 */
export function schoolService(given?: SchoolService): Plugin {
  let target: string | undefined
  const serve = ({ middlewares, httpServer }: ViteDevServer | PreviewServer) => {
    // A server without a port, such as that of the unit tests, can't receive requests.
    if (!httpServer || target) return
    const service = given ?? new SchoolService()
    middlewares.use((request: IncomingMessage, response: ServerResponse, next: () => void) => {
      if (!service.handle(request, response)) next()
    })
    httpServer.on('upgrade', service.upgrade)
    httpServer.on('close', () => service.close())
  }
  return {
    name: 'torvane-school-service',
    api: { accounts: ACCOUNTS, password: PASSWORD, paths: PATHS },
    config(_, { command, mode }) {
      if (command !== 'serve') return
      const own = loadEnv(mode, process.cwd())
      target = given ? undefined : own.VITE_SERVICE_URL
      const settings = Object.entries(target ? {} : SETTINGS).filter(
        // The first password is the service's matter; the others may already be filled in for the own school.
        ([name]) => name === 'VITE_PARENT_PASSWORD' || !own[name],
      )
      return {
        define: asDefine([['VITE_SERVICE_URL', ''], ...settings]),
        // Otherwise Vite would answer CORS requests itself, and refuse those of iPhones.
        server: { cors: false, proxy: target ? { [PATHS]: passOn(target) } : {} },
        preview: { cors: false },
      }
    },
    configureServer: serve,
    configurePreviewServer: serve,
  }
}

/** Starts the service alone, for tests. `school` continues with the data of an earlier one. */
export async function startService({ port = 0, school }: { port?: number; school?: School } = {}) {
  const service = new SchoolService(school)
  const server = createServer((request, response) => {
    if (!service.handle(request, response)) response.writeHead(404).end()
  })
  server.on('upgrade', (request, socket, head) => {
    if (!service.upgrade(request, socket, head)) socket.destroy()
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const address = server.address() as AddressInfo
  return {
    service,
    url: `http://127.0.0.1:${address.port}`,
    socketUrl: `ws://127.0.0.1:${address.port}/socket`,
    port: address.port,
    /** Stops the service and closes all connections. */
    close: async () => {
      service.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
