import { feedback } from './feedback'

/**
 * Asks for another tap, without which browsers don't open their file chooser. The first one expires within seconds,
 * while the user answers a permission prompt or a code is being scanned. Returns false if the user cancels.
 */
export async function askForTap(): Promise<boolean> {
  return (await feedback.modal({ title: '现在可以选择了', confirmText: '去选择' })).confirm
}
