const TAG_MARKS = /[|[\]]|##/

/** Encodes a file's name for use in a message's tag. */
export function encodeName(name: string): string {
  return TAG_MARKS.test(name) ? name.replace(/[%|[\]#]/g, encodeURIComponent) : name
}

/** Whether a message refers to a file that was never uploaded, and so exists only on this device. */
export function isNotUploaded(content: string): boolean {
  return /^(?:(?:img|audio|video)\[|(?:voice|file)\()(?:blob:|http:\/\/tmp\/|undefined\))/.test(content)
}

/** Whether the error of the socket client means that the message is queued for the next connection. */
export const isQueued = (reason: unknown) => reasonText(reason).startsWith('sendSocketMessage:fail')

/** The text to show when sending failed. It must be clear that a queued message isn't lost, or people write it again. */
export function sendFailureText(reason: unknown): string {
  if (isQueued(reason)) return '连接已断开，消息会自动发出'
  return reason === 'chat is self' ? '不能给自己发消息' : reasonText(reason)
}

/** The text of an error, which may be a string or a record. */
export function reasonText(reason: unknown): string {
  return String(reason instanceof Object && 'errMsg' in reason ? reason.errMsg : reason)
}
