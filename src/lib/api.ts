import type { Open } from '@/store'
import type { operations } from './api/operations'
import { startUp } from './api/start-up'
import { http, type Reply } from './http'

export type OperationName = keyof typeof operations | keyof typeof startUp

/** `leaveIndex<Paged<Leave>>({ page, limit })`: the type says what `data` holds after success. */
export type Operation = <T = Open>(params?: object) => Promise<Reply<T>>

export type Api = Readonly<Record<OperationName, Operation>>

/** Method and path of what is known so far. */
const routes = new Map<string, string>(Object.entries(startUp))

/** Four hundred operations that the first screen does without. */
export async function loadOperations(): Promise<void> {
  const { operations } = await import('./api/operations')
  for (const [name, route] of Object.entries(operations)) routes.set(name, route)
}

function send<T>(route: string, params: object): Promise<Reply<T>> {
  const [method, path] = route.split(' ')
  return method === 'GET' ? http.get(path, params) : http.post(path, params)
}

function operation(name: string): Operation {
  return async (params = {}) => {
    if (!routes.has(name)) await loadOperations()
    return send(routes.get(name) ?? '', params)
  }
}

/** Every operation of the school's service, by its name. */
export const api = new Proxy({} as Api, {
  get: (own, name) => Reflect.get(own, name) ?? operation(String(name)),
  has: () => true,
})
