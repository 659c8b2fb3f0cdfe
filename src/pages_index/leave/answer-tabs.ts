/** The approver's and the reader's list have the same two tabs under different names. */
export const WAITING_TAB = 0
export const ANSWERED_TAB = 1

const TABS = JSON.stringify([
  { value: WAITING_TAB, result: '0' },
  { value: ANSWERED_TAB, result: '-1,1' },
])

/** The service takes the tab's number as `result`, not the tab's filter. */
export const answerFilter = (navIndex: number) => ({ result: navIndex, tabs: TABS })
