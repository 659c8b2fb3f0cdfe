import { feedback } from './feedback'

/**
 * For a browser, which opens its choosers only after a tap and forgets the tap within seconds: while a question about
 * permissions waits, or a code is being scanned. False when the user doesn't want to choose any more.
 */
export async function askForTap(): Promise<boolean> {
  return (await feedback.modal({ title: '现在可以选择了', confirmText: '去选择' })).confirm
}
