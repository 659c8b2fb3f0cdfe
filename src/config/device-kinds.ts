/** The names of kinds of device, as shown to users. */
export const deviceKindWords: Record<string, string | undefined> = {
  phone: '手机端',
  pad: '平板端',
  pc: '电脑端',
  tv: '电视端',
  web: '网页端',
  h5: '网页端',
}
