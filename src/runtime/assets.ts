/**
 * Where one of the app's own files ("/static/images/logo.png") lies: beside index.html, in whatever folder of a
 * host or of the native shell that stands. Any other address passes.
 */
export function assetUrl(path: string): string {
  return path.startsWith('/static/') ? new URL(path.slice(1), document.baseURI).href : path
}
