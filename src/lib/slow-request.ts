import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'

interface LoadingSettings {
  loadingText: string
  /** In ms, how long a request may take before the indicator shows. */
  loadingTime: number
  /** The indicator blocks touches. */
  loadingMask: boolean
}

let overdue = 0

/** Shows the loading indicator while a request is overdue. A page's own indicator is left alone. */
export async function withIndicator<T>(reply: Promise<T>, settings: LoadingSettings): Promise<T> {
  let isOverdue = false
  const timer = clock.setTimeout(() => {
    isOverdue = true
    overdue++
    if (!board.loading) feedback.loading({ title: settings.loadingText, mask: settings.loadingMask })
  }, settings.loadingTime)
  try {
    return await reply
  } finally {
    clock.clearTimeout(timer)
    if (isOverdue && --overdue === 0 && board.loading?.title === settings.loadingText) feedback.hideLoading()
  }
}
