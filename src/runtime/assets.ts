/**
 * The full address of one of the app's own files, such as "/static/images/logo.png". They are in the folder of
 * index.html, which needn't be the root of its server. Other addresses are returned unchanged.
 */
export function assetUrl(path: string): string {
  return path.startsWith('/static/') ? new URL(path.slice(1), document.baseURI).href : path
}
