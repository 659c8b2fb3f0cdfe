/** Whoever closes the share sheet has decided: that is no failure. Browsers name it so, shells say it in words. */
export function isSheetClosed(error: unknown): boolean {
  return error instanceof Error && (error.name === 'AbortError' || error.message === 'Share canceled')
}

/** The system's share sheet, with that title, for words and web addresses; files go through `files.share`. */
export async function shareText(message: { text?: string; url?: string }, dialogTitle = ''): Promise<void> {
  try {
    const { Share } = await import('@capacitor/share')
    await Share.share({ ...message, dialogTitle })
  } catch (error) {
    if (isSheetClosed(error)) return
    throw { errMsg: `share:fail ${error instanceof Error ? error.message : error}` }
  }
}
