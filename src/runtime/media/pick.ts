import { askForTap } from '../tap'

export interface PickOptions {
  /** MIME types and extensions: "image/*" or ".pdf,.docx"; empty for any file. */
  accept?: string
  multiple?: boolean
  /** Opens the camera directly; "user" is the front camera. */
  capture?: 'environment' | 'user'
}

const CANCELLED = { errMsg: 'chooseFile:fail cancel' }

let giveUp = () => {}

/** Opens the browser's file chooser. Returns false if the browser needs another tap for it. */
function show(input: HTMLInputElement): boolean {
  if (!input.showPicker) {
    if (navigator.userActivation?.isActive === false) return false
    input.click()
    return true
  }
  try {
    // After a permission prompt, Safari allows this call, but ignores `click()`.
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
  // Some phones don't report a cancelled choice, so it stays pending until the next one.
  giveUp()
  return new Promise((resolve, reject) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = accept
    input.multiple = multiple
    if (capture) input.setAttribute('capture', capture)
    // Safari drops a field that isn't in the document, along with the chosen files.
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
