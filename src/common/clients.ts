/** The operating systems and clients to choose from in a fault report. The service stores their positions. */
const coded = (texts: string[]) => texts.map((text, code) => ({ value: String(code), text }))

export const SYSTEMS = coded(['Windows', 'Android', 'IOS', 'macOS', 'Linux'])
export const SOFT_TYPES = coded([
  'Web网页端',
  'PC电脑端',
  'Phone手机端',
  'Pad平板端',
  'TV电视端',
  '微信小程序',
  '其它小程序',
  '快应用',
])
