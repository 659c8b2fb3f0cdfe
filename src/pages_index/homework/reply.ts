import { succeeded, type Reply } from '@/lib/http'
import { empty } from '@/lib/utils'

/** The homework operations tell a success by their `data` as well as their `status`. */
export function isDone(reply?: Reply<unknown>): boolean {
  return reply !== undefined && succeeded(reply) && !empty(reply.data)
}
