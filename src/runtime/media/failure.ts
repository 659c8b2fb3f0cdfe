/** The readable record that a failed call rejects with. */
export function failure(call: string, error: unknown): { errMsg: string } {
  const reason = error instanceof Error ? error.message : typeof error === 'string' ? error : readable(error)
  return { errMsg: `${call}:fail ${reason}` }
}

function readable(error: unknown): string {
  return typeof error === 'object' && error !== null && 'errMsg' in error ? String(error.errMsg) : 'unknown'
}
