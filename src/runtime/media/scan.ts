/*
 * Shows a Vue view in an element of its own and wraps it in a promise, which a found code resolves
 * and a cancel, from the view or `pages.onClose`, rejects.
 */
import { createApp } from 'vue'
import { pages } from '../pages'
import type { Code } from './codes'
import ScanView from './ScanView.vue'

export interface ScanResult extends Code {
  errMsg: string
}

/** Opens the full-screen scanner, which can also read a code from a picture of the album. */
export async function scanCode(): Promise<ScanResult> {
  const place = document.body.appendChild(document.createElement('div'))
  return new Promise((resolve, reject) => {
    // Runs before the promise settles, so the caller goes on with the view already off the page.
    const leave = () => {
      stopClose()
      view.unmount()
      place.remove()
    }
    const cancel = () => {
      leave()
      reject({ errMsg: 'scanCode:fail cancel' })
    }
    const found = (code: Code) => {
      leave()
      resolve({ errMsg: 'scanCode:ok', ...code })
    }
    const view = createApp(ScanView, { onFound: found, onCancel: cancel })
    view.mount(place)
    const stopClose = pages.onClose(cancel, true)
  })
}
