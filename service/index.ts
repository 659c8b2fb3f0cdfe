import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { loadEnv, type Plugin, type PreviewServer, type ViteDevServer } from 'vite'
import { ACCOUNTS, PASSWORD } from './seed/index.ts'
import { PARENT_PASSWORD } from './classes/students.ts'
import type { School } from './school.ts'
import { pages } from './core/routes.ts'
import { SchoolService } from './core/service.ts'

/** The initial password of parents registered in the demo school, which the app has to know. */
function offerParentPassword(mode: string) {
  if (!loadEnv(mode, process.cwd()).VITE_SERVICE_URL) process.env.VITE_PARENT_PASSWORD = PARENT_PASSWORD
}

/** The paths in names such as "GET /docs/teacher". */
const PAGES = [...pages.keys()].map((name) => name.split(' ')[1])

/** Adds the service to the dev server and to the preview of a build, on the same port as the app. */
export function schoolService(given?: SchoolService): Plugin {
  const serve = ({ middlewares, httpServer }: ViteDevServer | PreviewServer) => {
    // A server without a port, such as that of the unit tests, can't receive requests.
    if (!httpServer) return
    const service = given ?? new SchoolService()
    middlewares.use((request: IncomingMessage, response: ServerResponse, next: () => void) => {
      if (!service.handle(request, response)) next()
    })
    httpServer.on('upgrade', service.upgrade)
    httpServer.on('close', () => service.close())
  }
  return {
    name: 'torvane-school-service',
    api: { accounts: ACCOUNTS, password: PASSWORD, pages: PAGES },
    config(_, { command, mode }) {
      if (command !== 'serve') return
      offerParentPassword(mode)
      // Otherwise Vite would answer CORS requests itself, and refuse those of iPhones.
      return { server: { cors: false }, preview: { cors: false } }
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
