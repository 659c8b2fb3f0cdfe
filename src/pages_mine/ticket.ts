// What problem reports and complaints have in common.

/** Shows or hides a row's pictures; at most one row shows them. */
export function toggleFold(rows: { fold: boolean }[], tapped: { fold: boolean }): void {
  for (const row of rows) row.fold = row === tapped && !row.fold
}

/** The refusal while a picture is still on its way. */
export const UPLOADING = { uploading: '等待上传完成' }
