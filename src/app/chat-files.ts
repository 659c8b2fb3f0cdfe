const TAG_MARKS = /[|[\]]|##/

/** A file's name as it may stand in a content tag. */
export function encodeName(name: string): string {
  return TAG_MARKS.test(name) ? name.replace(/[%|[\]#]/g, encodeURIComponent) : name
}

/** Whether a content still points at a file that only this device has. */
export function isNotUploaded(content: string): boolean {
  return /^(?:(?:img|audio|video)\[|(?:voice|file)\()(?:blob:|http:\/\/tmp\/|undefined\))/.test(content)
}

/** How the socket client says that a message is queued for the next connection. */
export const isQueued = (reason: unknown) => reasonText(reason).startsWith('sendSocketMessage:fail')

/** What the sender reads. A queued message must not sound lost, or people write it again. */
export function sendFailureText(reason: unknown): string {
  if (isQueued(reason)) return '连接已断开，消息会自动发出'
  return reason === 'chat is self' ? '不能给自己发消息' : reasonText(reason)
}

/** Sends and uploads reject with a text or with a record. */
export function reasonText(reason: unknown): string {
  return String(reason instanceof Object && 'errMsg' in reason ? reason.errMsg : reason)
}
