import type { Open } from '@/store'
import { http, type Reply } from '../http'

/** `leaveIndex<Paged<Leave>>({ page, limit })`: the type says what `data` holds after success. */
type Operation = <T = Open>(params?: object) => Promise<Reply<T>>

function operation(route: string): Operation {
  const [method, path] = route.split(' ')
  const send = method === 'GET' ? http.get : http.post
  return (params = {}) => send(path, params)
}

/**
 * Creates the functions for a table of requests, each with its method and path, such as "GET /Electronic.Leave/index".
 */
export function operationsOf<Name extends string>(table: Record<Name, string>): Record<Name, Operation> {
  const entries = Object.entries<string>(table).map(([name, route]) => [name, operation(route)])
  return Object.fromEntries(entries) as Record<Name, Operation>
}
