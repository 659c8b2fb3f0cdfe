import { askForTap } from '../tap'

export interface PickOptions {
  /** MIME types and extensions: "image/*" or ".pdf,.docx"; empty for any file. */
  accept?: string
  multiple?: boolean
  /** Opens a camera at once: the front one with "user". */
  capture?: 'environment' | 'user'
}

const CANCELLED = { errMsg: 'chooseFile:fail cancel' }

let giveUp = () => {}

/** False when the browser wants another tap first. */
function show(input: HTMLInputElement): boolean {
  if (!input.showPicker) {
    if (navigator.userActivation?.isActive === false) return false
    input.click()
    return true
  }
  try {
    // After a question about permissions Safari still allows this, but ignores a click by code.
    input.showPicker()
    return true
  } catch {
    return false
  }
}

async function open(input: HTMLInputElement): Promise<boolean> {
  return show(input) || ((await askForTap()) && show(input))
}

/** Lets the user choose files; rejects when none is chosen. */
export async function pick({ accept = '', multiple = false, capture }: PickOptions = {}): Promise<File[]> {
  // A phone that tells nothing of a cancelled choice leaves the last one open until the next.
  giveUp()
  return new Promise((resolve, reject) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = accept
    input.multiple = multiple
    if (capture) input.setAttribute('capture', capture)
    // Outside the page Safari forgets the field, and its answer with it.
    input.hidden = true
    document.body.append(input)

    const cancel = () => {
      input.remove()
      reject(CANCELLED)
    }
    giveUp = cancel
    input.addEventListener('cancel', cancel)
    input.addEventListener('change', () => {
      input.remove()
      if (input.files?.length) resolve([...input.files])
      else cancel()
    })
    void open(input).then((isOpen) => isOpen || cancel())
  })
}
