import { clock } from '@/runtime/clock'
import { files } from '@/runtime/files'

const FOLDERS: Record<string, string> = {
  '': '_documents',
  document: '_documents',
  documents: '_documents',
  download: '_downloads',
  downloads: '_downloads',
}

/** Without a name, or with an extension alone, a file is called by the time. */
function fileName(name: string): string {
  if (/^\.[a-z]+$/i.test(name)) return `${clock.now()}${name}`
  return name || `${clock.now()}.txt`
}

/** Writes a text, or a list of lines, into one of the phone's folders; `rewrite` false adds to what is there. */
export async function writeFile(
  folder = '',
  name = '',
  text: string | string[] = 'Hello World',
  rewrite = true,
): Promise<unknown> {
  const content = Array.isArray(text) ? text.join('\n') : text
  return files.write(`${FOLDERS[folder] ?? folder}/${fileName(name)}`, content, { append: !rewrite })
}
