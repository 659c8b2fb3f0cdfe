export interface PickOptions {
  /** MIME types and extensions: "image/*" or ".pdf,.docx"; empty for any file. */
  accept?: string
  multiple?: boolean
  /** Opens a camera at once: the front one with "user". */
  capture?: 'environment' | 'user'
}

let giveUp = () => {}

/** Lets a person choose files. Has to follow a tap: a browser opens no chooser otherwise. */
export function pick({ accept = '', multiple = false, capture }: PickOptions = {}): Promise<File[]> {
  // A phone that tells nothing of a cancelled choice leaves the last one open until the next.
  giveUp()
  return new Promise((resolve, reject) => {
    if (navigator.userActivation && !navigator.userActivation.isActive) {
      return reject({ errMsg: 'chooseFile:fail a tap has to come first' })
    }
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
      reject({ errMsg: 'chooseFile:fail cancel' })
    }
    giveUp = cancel
    input.addEventListener('cancel', cancel)
    input.addEventListener('change', () => {
      input.remove()
      if (input.files?.length) resolve([...input.files])
      else cancel()
    })
    input.click()
  })
}
