import { preview, type PreviewServer } from 'vite'
import { schoolService } from '../../service/index.ts'
import { buildOf, type Edition } from './builds.ts'

/** Serves the editions of the app with one school. Each gets its own port, and starts when it is first needed. */
export class Site {
  private readonly servers = new Map<Edition, Promise<PreviewServer>>()

  constructor(private readonly school: Parameters<typeof schoolService>[0]) {}

  async addressOf(edition: Edition): Promise<string> {
    const server = this.servers.get(edition) ?? this.serve(edition)
    this.servers.set(edition, server)
    return (await server).resolvedUrls?.local[0] ?? ''
  }

  async close() {
    await Promise.allSettled([...this.servers.values()].map(async (server) => (await server).close()))
  }

  private async serve(edition: Edition) {
    return preview({
      configFile: false,
      base: './',
      logLevel: 'silent',
      plugins: [schoolService(this.school)],
      build: { outDir: await buildOf(edition) },
      preview: { host: '127.0.0.1', port: 0 },
    })
  }
}
