/*
 * Tests the native disk and the native outlets, mostly through Files, on a simulated iPhone and
 * once as on Android. A map from absolute paths to texts plays the phone's storage; the mocked
 * plugin, `fetch` and the file viewer look files up in it. Tests that need a file put it into the
 * map before they call `openFiles`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Files } from './files'
import { nativeDisk } from './native-disk'
import { nativeOutlets } from './native-outlets'
import { shell } from '../shell'

const APPS = '/var/mobile/Containers/Data/Application'
const HOME = `${APPS}/0B1C22D4-7B1E-4F0A-9C53-6D1F0E2A9B10`
/**
 * Must match what the mocked `fileUrl` puts in front of a path, because `answer` cuts it off to
 * find the file in the map.
 */
const ADDRESS = 'capacitor://localhost/_capacitor_file_'

/** The files on the phone, by absolute path. */
const { disk } = vi.hoisted(() => ({ disk: new Map<string, string>() }))

vi.mock('../shell', () => ({
  shell: {
    isNative: true,
    platform: 'ios',
    fileUrl: (uri: string) => uri.replace('file://', 'capacitor://localhost/_capacitor_file_'),
  },
}))

vi.mock('@capacitor/filesystem', () => {
  // Spells out the folder in `HOME` again, because `vi.mock` is hoisted above the constants of
  // this module.
  const placeOf = ({ directory, path }: { directory: string; path: string }) =>
    `/var/mobile/Containers/Data/Application/0B1C22D4-7B1E-4F0A-9C53-6D1F0E2A9B10/${directory}/${path}`
  // Folders exist here only as beginnings of file paths, so `stat` finds a folder only if it holds
  // a file.
  const filesBelow = (folder: string) => [...disk].filter(([place]) => place.startsWith(`${folder}/`))
  return {
    Directory: { Library: 'Library', Documents: 'Documents' },
    Filesystem: {
      checkPermissions: async () => ({ publicStorage: 'granted' }),
      // The slash at the end has to be cut off by the disk's `open`. Otherwise absolute paths
      // would contain two slashes in a row and miss their entries in the map.
      getUri: async (place: { directory: string; path: string }) => ({ uri: `file://${placeOf(place)}/` }),
      async stat(place: { directory: string; path: string }) {
        if (filesBelow(placeOf(place)).length) return { type: 'directory', size: 0, mtime: 0 }
        throw new Error('File does not exist')
      },
      readdir: async (place: { directory: string; path: string }) => ({
        files: filesBelow(placeOf(place)).map(([file, text]) => ({
          name: file.slice(placeOf(place).length + 1),
          type: 'file',
          size: text.length,
          mtime: 0,
        })),
      }),
    },
  }
})

/** Answers like an iPhone's shell, which sends no status for sound and video unless a range is requested. */
async function answer(url: string, { headers }: RequestInit = {}) {
  const text = disk.get(decodeURIComponent(url.replace(ADDRESS, '')))
  if (text === undefined) throw new TypeError('Load failed')
  const part = new Headers(headers).get('Range')
  // Without a range, `film.mp4` gets status 0, so `ok` is false and `readPhoneFile` throws. With
  // one, it gets 206.
  const status = part ? 206 : /\.(m4a|mp3|mp4|mov)$/.test(url) ? 0 : 200
  return { ok: status >= 200, status, blob: async () => new Blob([text]) }
}

const share = vi.hoisted(() => vi.fn())
vi.mock('@capacitor/share', () => ({ Share: { share } }))

/** Like the plugin on iPhones, treats the path as an address, so a file with special characters isn't found. */
const openDocumentFromLocalPath = vi.hoisted(() =>
  vi.fn(async ({ path }: { path: string }) => {
    if (/[^!-~]|#/.test(path) || !disk.has(decodeURIComponent(new URL(path).pathname)))
      throw new Error('The file you are trying to open does not exist')
  }),
)
vi.mock('@capacitor/file-viewer', () => ({ FileViewer: { openDocumentFromLocalPath } }))

async function openFiles(): Promise<Files> {
  const files = new Files(nativeDisk({ getInfo: async () => ({ id: 'app.school' }) as never }), nativeOutlets)
  await files.ready()
  return files
}

beforeEach(() => {
  // The map is shared by all tests here, so files of the previous one must go.
  disk.clear()
  vi.stubGlobal('fetch', answer)
})

test('sounds and videos on an iPhone can be read, wherever they lie', async () => {
  disk.set(`${HOME}/Library/doc/朗读 1.m4a`, 'sound')
  disk.set(`${HOME}/tmp/film.mp4`, 'film')
  const files = await openFiles()
  expect(await files.readText('_doc/朗读 1.m4a')).toBe('sound')
  expect(await (await files.blobOf(`file://${HOME}/tmp/film.mp4`)).text()).toBe('film')
})

test('a path that was stored before an update of the app still leads to its file', async () => {
  disk.set(`${HOME}/Documents/documents/curve.h`, '92,92,92')
  const files = await openFiles()
  // Same file, but with another container id. `resolvePath` swaps the part up to the id for
  // today's container, which gives `_documents/curve.h`, whether or not the path began with
  // "/private" or a scheme.
  const former = `${APPS}/6F9619FF-8B86-D011-B42D-00CF4FC964FF/Documents/documents/curve.h`
  for (const path of [former, `/private${former}`, `file://${former}`, `${ADDRESS}${former}`]) {
    expect(files.absolute(path)).toBe(`${HOME}/Documents/documents/curve.h`)
    expect(await files.readText(path)).toBe('92,92,92')
  }
})

test('Android, which decodes a path, opens documents whatever their name', async () => {
  vi.spyOn(shell, 'platform', 'get').mockReturnValue('android')
  // The first name has a "%" that starts no valid escape, so decoding it unescaped would throw.
  // The second would silently turn "50%25" into "50%" and its "+" into a space.
  for (const name of ['合格率98%.xlsx', '语文+数学 50%25.docx']) {
    // Replaces the iPhone-like viewer for one call, as that would reject the unencoded Chinese
    // characters.
    openDocumentFromLocalPath.mockResolvedValueOnce()
    await nativeOutlets.open({ name, blob: async () => new Blob(), place: async () => `/data/${name}` })
    const [{ path }] = openDocumentFromLocalPath.mock.lastCall!
    expect(decodeURIComponent(path.replaceAll('+', ' '))).toBe(`/data/${name}`)
  }
})

test('an iPhone opens documents whatever their name, and says nothing of a closed share sheet', async () => {
  const file = `${HOME}/Library/doc/期末 安排#2.docx`
  disk.set(file, 'document')
  const files = await openFiles()
  await files.open('_doc/期末 安排#2.docx')
  // A cancelled sheet must let `share` resolve, whereas the other error below must reach the
  // caller as a record with `errMsg`.
  share.mockRejectedValueOnce(new Error('Share canceled'))
  await files.share('_doc/期末 安排#2.docx')
  share.mockRejectedValueOnce(new Error('Error sharing item'))
  await expect(files.share('_doc/期末 安排#2.docx')).rejects.toEqual({ errMsg: 'Error sharing item' })
})
