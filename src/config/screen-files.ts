/** Routes whose screen isn't at the same path. */
const elsewhere: Record<string, string | undefined> = {
  'uni_modules/qor-ui/pages/input': 'pages/input',
  'pages/platform/actionsheet': 'pages/error',
  'pages/platform/pdfviewer': 'pages_study/incourse/pdfviewer',
}

/** The file of a route's screen, relative to the project's root. */
export const screenFile = (route: string) => `src/${elsewhere[route] ?? route}.vue`
