/** The system's share sheet, with that title, for words and web addresses; files go through `files.share`. */
export async function shareText(message: { text?: string; url?: string }, dialogTitle = ''): Promise<void> {
  try {
    const { Share } = await import('@capacitor/share')
    await Share.share({ ...message, dialogTitle })
  } catch (error) {
    throw { errMsg: `share:fail ${error instanceof Error ? error.message : error}` }
  }
}
