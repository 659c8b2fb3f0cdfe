// Shared by problem reports and complaints.

/** Shows or hides the pictures of a row. Only one row shows them at a time. */
export function toggleFold(rows: { fold: boolean }[], tapped: { fold: boolean }): void {
  for (const row of rows) row.fold = row === tapped && !row.fold
}

/** The message if a picture is still being uploaded. */
export const UPLOADING = { uploading: '等待上传完成' }
