/*
 * Passes on the notices functions through `late`, without importing their module statically.
 */
import { late } from './late'

export type { PushMessage } from './push/notices'

const { clientId, onMessage, notify } = late(() => import('./push/notices'))

export const push = { clientId, onMessage, notify }
