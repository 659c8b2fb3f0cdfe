/** Who can read a notice. `text` is shown in the form, `word` in the list. */
export const rangeArr = [
  { value: 0, text: '内部', word: '内部通知' },
  { value: 1, text: '下级领导', word: '下级领导可见' },
  { value: 2, text: '下级全体', word: '下级全体可见' },
]
