/**
 * Waits for the system's share sheet. If the user closes it, that isn't a failure; browsers and the native shell report it
 * differently.
 */
export async function unlessClosed(sheet: Promise<unknown>): Promise<void> {
  await sheet.catch((error) => {
    const isClosed =
      error instanceof Error && (error.name === 'AbortError' || error.message === 'Share canceled')
    if (!isClosed) throw error
  })
}

/** Opens the system's share sheet for a text or a web address. For files, use `files.share`. */
export async function shareText(message: { text?: string; url?: string }, dialogTitle = ''): Promise<void> {
  try {
    const { Share } = await import('@capacitor/share')
    await unlessClosed(Share.share({ ...message, dialogTitle }))
  } catch (error) {
    throw { errMsg: `share:fail ${error instanceof Error ? error.message : error}` }
  }
}
