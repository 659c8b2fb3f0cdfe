import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { pages } from '@/runtime/pages'

interface LoadingSettings {
  loadingText: string
  /** In ms. How long a request may take before the indicator appears. */
  loadingTime: number
  /** Whether the indicator blocks taps. */
  loadingMask: boolean
}

let overdue = 0

/**
 * Shows a loading indicator if a request takes long, unless the page already shows one. Whoever has gone on to another
 * page doesn't wait for it.
 */
export async function withIndicator<T>(reply: Promise<T>, settings: LoadingSettings): Promise<T> {
  let isOverdue = false
  const page = pages.current()
  const timer = clock.setTimeout(() => {
    isOverdue = true
    overdue++
    if (!board.loading && pages.current() === page)
      feedback.loading({ title: settings.loadingText, mask: settings.loadingMask })
  }, settings.loadingTime)
  try {
    return await reply
  } finally {
    clock.clearTimeout(timer)
    if (isOverdue && --overdue === 0 && board.loading?.title === settings.loadingText) feedback.hideLoading()
  }
}
