import type { Plugin } from 'vite'

export function schoolService(): Plugin {
  return { name: 'torvane-school-service' }
}
