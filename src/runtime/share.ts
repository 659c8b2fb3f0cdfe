/**
 * Whether the user closed the share sheet, which isn't a failure. Browsers and the native shell report it differently.
 */
export function isSheetClosed(error: unknown): boolean {
  return error instanceof Error && (error.name === 'AbortError' || error.message === 'Share canceled')
}

/** Opens the system's share sheet for a text or a web address. For files, use `files.share`. */
export async function shareText(message: { text?: string; url?: string }, dialogTitle = ''): Promise<void> {
  try {
    const { Share } = await import('@capacitor/share')
    await Share.share({ ...message, dialogTitle })
  } catch (error) {
    if (isSheetClosed(error)) return
    throw { errMsg: `share:fail ${error instanceof Error ? error.message : error}` }
  }
}
