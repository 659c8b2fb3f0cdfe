/*
 * Checks the picker's rules as plain functions, without mounting it: which kinds and sources are
 * offered, what the chooser is asked for, which picked files remain, what a tap opens, and how
 * states, icons and cell sizes follow from their input. Most tests are tables whose rows change a
 * few fields of a common default, so a row shows just what makes its result differ. Only `sift`
 * needs a spy, because it tells the user through toasts what it removed.
 */
import { beforeEach, describe, expect, it, vi, type MockInstance } from 'vitest'
import type { PickedFile, PickOptions } from '@/lib/pickers/options'
import { feedback } from '@/runtime/feedback'
import type { AttachItem } from '../attach/item'
import { choiceOf, chooserOptions, type ChooserWishes } from './chooser'
import { stateOf } from './entries'
import { gridOf } from './grid'
import { iconOf } from './icons'
import { openerRecord, openingOf } from './opening'
import { sift, type Rules } from './sift'
import { kindsOffered, sourcesOffered, type SourceWishes } from './sources'

const MEGABYTE = 1024 * 1024

it('offers the kinds that are wanted, in their order', () => {
  expect(kindsOffered('')).toEqual(['image', 'video', 'file'])
  // The result follows the picker's order, not that of the wish, and the unknown 'paper' is
  // dropped. Audio has to be asked for, as it isn't among the defaults.
  expect(kindsOffered('file,audio,paper')).toEqual(['audio', 'file'])
})

// Unknown sources such as 'weixin' are skipped. In 'image|camera,video|album' a source counts for
// the kind before the bar, so an image gets the camera alone. The mixed kind 'all' has no sources
// to offer.
it.each<[kind: string, wishes: Partial<SourceWishes>, offered: string]>([
  ['image', {}, 'camera,album'],
  ['video', { webview: true }, 'camera,album,webview'],
  ['file', { webview: true }, 'storage,webview'],
  ['image', { selectmode: 'camera,weixin,album' }, 'camera,album'],
  ['image', { selectmode: 'image|camera,video|album' }, 'camera'],
  ['image', { selectmode: 'weixin', sources: 'album' }, 'album'],
  ['all', { selectmode: 'camera,album' }, ''],
])('of %s with %o come from "%s"', (kind, wishes, offered) => {
  expect(sourcesOffered(kind, { selectmode: true, webview: false, ...wishes }).join()).toBe(offered)
})

describe('the chooser', () => {
  const wishes: ChooserWishes = {
    type: 'all',
    chooseConfig: {},
    compressed: false,
    camera: 'back',
    maxsize: 300,
    webview: false,
  }

  // The later rows show the precedence: `mediaType` beats the picker's own `type`, and a `type`
  // inside `chooseConfig` beats both.
  it.each<[Partial<ChooserWishes>, kind: string, choice: string]>([
    [{}, 'image', 'image'],
    [{}, 'file', 'all'],
    [{ type: 'file' }, '', 'file'],
    [{ type: 'image', chooseConfig: { mediaType: ['video'] } }, '', 'video'],
    [{ chooseConfig: { mediaType: ['video'], type: 'document' } }, '', 'document'],
  ])('with %o and "%s" chooses from %s', (changes, kind, choice) => {
    expect(choiceOf({ ...wishes, ...changes }, kind)).toBe(choice)
  })

  // The final argument, 4, caps the count: a configured 2 stays 2, but 5 becomes 4. Compressing
  // 'media' applies to the choice 'mix' and leaves 'image' in its original size.
  it.each<[Partial<ChooserWishes>, choice: string, options: PickOptions]>([
    [{}, 'image', { count: 4, sizeType: ['original'], compressed: false, album: true }],
    [{ compressed: 'media' }, 'image', { compressed: false }],
    [{ compressed: 'media' }, 'mix', { sizeType: ['compressed'] }],
    [{ chooseConfig: { count: 2, sizeType: ['compressed'] } }, 'image', { count: 2, compressed: true }],
    [{ chooseConfig: { count: 5, extension: 'pdf,.doc' } }, 'all', { count: 4, extension: ['pdf', '.doc'] }],
  ])('with %o for %s gets %o', (changes, choice, options) => {
    expect(chooserOptions({ ...wishes, ...changes }, choice, '', 4)).toMatchObject(options)
  })
})

describe('of what was picked', () => {
  let toast: MockInstance<typeof feedback.toast>
  beforeEach(() => {
    toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  })
  const file = (name: string, megabytes = 1): PickedFile => {
    return { name, path: `blob:x#/${name}`, size: megabytes * MEGABYTE, type: '' }
  }
  // The 60 MB pdf lies between these two limits, so it passes as a file and is removed when the
  // kind is 'image'.
  const maxes = { image: 50 * MEGABYTE, file: 300 * MEGABYTE }
  const three = [file('a.JPG'), file('b.pdf', 60), file('c.docx')]

  // Extensions match regardless of capitals and a leading dot. Too many files are cut to the first
  // ones without a word, as with `room: 2`; a toast comes when there is no room at all.
  it.each<[Partial<Rules>, left: string, said: string[]]>([
    [{}, 'a.JPG,b.pdf,c.docx', []],
    [{ type: 'image', kind: 'image' }, 'a.JPG,c.docx', ['移除大于50.00M图片']],
    [{ maxes: {}, options: { maxsize: 9 } }, '', ['移除大于9.00B文件', '文件限制:9.00B']],
    [{ options: { extension: ['jpg', '.PDF'] } }, 'a.JPG,b.pdf', []],
    [{ options: { extension: 'image' } }, 'a.JPG', []],
    [{ options: { extension: 'image/*,pdf' } }, 'a.JPG,b.pdf,c.docx', []],
    [{ options: { extension: ['zip', 'rar'] } }, '', ['文件只支持:zip,rar']],
    [{ room: 2 }, 'a.JPG,b.pdf', []],
    [{ room: 0, limit: 9 }, '', ['限制个数为9']],
  ])('%o leaves "%s"', (changes, left, said) => {
    const kept = sift(three, { type: 'all', kind: 'all', maxes, options: {}, limit: 9, room: 9, ...changes })
    expect(kept.map(({ name }) => name).join()).toBe(left)
    expect(toast.mock.calls.map(([{ title }]) => title)).toEqual(said)
  })
})

describe('a tapped file opens', () => {
  const [photo, film, song, paper]: AttachItem[] = [
    { url: '/u/a.jpg' },
    { path: 'blob:1#/b.mp4', type: 'video' },
    { url: '/u/c.mp3' },
    { url: '/u/d.pdf' },
  ]
  // Has no extension, so its kind can come from `type` alone.
  const drawing = { url: '/u/drawing', type: 'image' }

  // Sounds are never opened together with pictures. For the drawing, the song is left out before
  // counting, so its position is 1 and not 2. A film without a photo beside it is 'video', and
  // with one the type becomes 'media'.
  it.each([
    [photo, [photo, film, song], { filetype: 'media', current: 0, medias: ['/u/a.jpg', film.path] }],
    [film, [film, song], { filetype: 'video', url: film.path, medias: [film.path] }],
    [drawing, [song, photo, drawing], { filetype: 'image', current: 1, urls: ['/u/a.jpg', '/u/drawing'] }],
    [song, [photo, song], { filetype: 'audios', url: '/u/c.mp3', current: 0, audios: ['/u/c.mp3'] }],
  ])('%o among its like', (file, files, record) => {
    const addressOf = ({ url, path = '' }: AttachItem) => url || path
    const opening = openingOf(file, { files, usualKind: '', addressOf })
    expect(opening && openerRecord(opening)).toMatchObject(record)
  })

  it('and a document alone', () => {
    // `String` merely fills the place of `addressOf`: for a kind outside MEDIA the function
    // returns before it asks for addresses.
    expect(openingOf(paper, { files: [paper], usualKind: '', addressOf: String })).toBeUndefined()
    expect([paper, song, { path: 'a.XLSX' }, { url: '/u/x' }].map(iconOf)).toEqual([
      'file_pdf',
      'file_mp3',
      'file_excel',
      'file',
    ])
  })
})

// A message outweighs an address, so a file with both has failed. So has one at 100 that never got
// an address.
it.each([
  [{}, 'waiting'],
  [{ progress: 30 }, 'sending'],
  [{ url: '/u/a.jpg' }, 'done'],
  [{ url: '/u/a.jpg', msg: '上传失败' }, 'failed'],
  [{ progress: 100 }, 'failed'],
])('%o is %s', (file, state) => expect(stateOf(file)).toBe(state))

it('cells fill the width', () => {
  const wishes = { column: 3, columnWidth: 'auto', ratio: '16:10', itemMargin: '5' }
  // 368 / 3 gives 122, less the gap of 5 leaves 117, and two margins of 5 make 107. The height is
  // 117 * 10 / 16 = 73.125, less 10.
  expect(gridOf(368, wishes)).toEqual({ columns: 3, width: 107, height: 63.125 })
  // A cell of 80 with its margins takes 84, and 368 / 84 = 4.38 is rounded up to 5 columns. Cells
  // thus come out narrower than asked, never wider.
  expect(gridOf(368, { ...wishes, columnWidth: 80, ratio: '1:1', itemMargin: '2 4' })).toEqual({
    columns: 5,
    width: 64,
    height: 60,
  })
  // Beside a label, three columns would make the photos tiny.
  expect(gridOf(290, wishes)).toEqual({ columns: 2, width: 130, height: 77.5 })
  // Just one column of 111 would fit here, but two is the minimum.
  expect(gridOf(180, wishes).columns).toBe(2)
})
