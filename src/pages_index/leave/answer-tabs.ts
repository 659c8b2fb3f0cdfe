/** The tabs for approvers and readers. Both lists have the same two, with different names. */
export const WAITING_TAB = 0
export const ANSWERED_TAB = 1

const TABS = JSON.stringify([
  { value: WAITING_TAB, result: '0' },
  { value: ANSWERED_TAB, result: '-1,1' },
])

/** The query for a tab. The service expects the tab's number as `result`, not its filter. */
export const answerFilter = (navIndex: number) => ({ result: navIndex, tabs: TABS })
