import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { loadEnv, type Plugin, type PreviewServer, type ViteDevServer } from 'vite'
import { ACCOUNTS, PASSWORD } from './seed/index.ts'
import { PARENT_PASSWORD } from './classes/students.ts'
import type { School } from './school.ts'
import { pages } from './core/routes.ts'
import { SchoolService } from './core/service.ts'

/** An app that talks to the demo school must know the password of a newly registered parent. */
function offerParentPassword(mode: string) {
  if (!loadEnv(mode, process.cwd()).VITE_SERVICE_URL) process.env.VITE_PARENT_PASSWORD = PARENT_PASSWORD
}

/** The paths of "GET /docs/teacher" and the like. */
const PAGES = [...pages.keys()].map((name) => name.split(' ')[1])

/** The school service on the same port as the app, for the dev server and the preview of a build. */
export function schoolService(given?: SchoolService): Plugin {
  const serve = ({ middlewares, httpServer }: ViteDevServer | PreviewServer) => {
    // Without a port of its own (a test run's server) there is nobody to serve.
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
      // Vite would answer in the service's place whether an app of another origin may ask, and refuse an iPhone's.
      return { server: { cors: false }, preview: { cors: false } }
    },
    configureServer: serve,
    configurePreviewServer: serve,
  }
}

/** The school service alone, for tests; `school` goes on with the state of an earlier one. */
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
    /** Stops listening and cuts every connection. */
    close: async () => {
      service.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
