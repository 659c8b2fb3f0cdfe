/** The system's share sheet for words and web addresses; files go through `files.share`. */
export async function shareText(message: { title?: string; text?: string; url?: string }): Promise<void> {
  try {
    const { Share } = await import('@capacitor/share')
    await Share.share(message)
  } catch (error) {
    throw { errMsg: `share:fail ${error instanceof Error ? error.message : error}` }
  }
}
