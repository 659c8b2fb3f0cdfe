import { feedback } from './feedback'

/**
 * Asks for another tap, without which browsers open neither their file chooser nor a new tab. The first one expires
 * within seconds, while the user answers a permission prompt or a request is slow. Returns false if the user cancels.
 */
export async function askForTap(title = '现在可以选择了', confirmText = '去选择'): Promise<boolean> {
  return (await feedback.modal({ title, confirmText })).confirm
}
