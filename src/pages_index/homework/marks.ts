import type { AttachItem } from '@/kit/attach/item'
import { mediaAddress } from '@/kit/address'
import type { Handle } from '@/kit/canvas/pixels'
import { files } from '@/runtime/files'
import { marksOf, picturesIn, WORK, type Mark, type Submission, type Work } from './record'

/** A student in the list that the teacher's page passes on. The files are pictures. */
export type Handover = Omit<Submission, 'annexlist' | 'annexlist1' | 'reviewlist' | 'reviewaudio'> & {
  annexlist: AttachItem[]
  annexlist1: AttachItem[]
  /** The picture to start with. */
  cururl?: string
}

/** A picture, with the state of its marks since the page was opened. */
export type Picture = Mark & {
  /** '' if nothing was drawn, [] if everything was erased, otherwise the strokes. */
  data: '' | [] | Handle
  /** The address of the strokes from an earlier time. */
  dataurl?: string
  /** The addresses of strokes that this page has loaded or created. */
  known: string[]
  /** Strokes that a colleague has saved since the page was opened. They are drawn below the teacher's. */
  beneath?: string
  /** A local copy of the picture, see `copyOf`. */
  copy?: Promise<Blob>
  /** The strokes to upload. If they are uploaded but lack a colleague's, their address. */
  path?: Blob | string
}

export const MARKING = { pending: -1, untouched: 0, recorded: 1, decided: 2 }

/** A student's work while it is being marked. */
export type Entry = Work & {
  imageData: Picture[]
  current: number
  /** One of the values of `MARKING`. */
  success: number
  /** Why the service refused the marks. */
  error: string
  /** Set if the work was graded or returned since the page was opened. */
  pop?: 1
  /** Where the unsaved marks are copied to. */
  file?: string
}

export function entryOf(work: Work, cururl?: string): Entry {
  const checkes = marksOf(work.checkes)
  const pictures = picturesIn([...work.annexlist, ...work.annexlist1])
  const imageData = pictures.map(({ url = '' }): Picture => {
    const dataurl = checkes.find((mark) => mark.url === url)?.check
    return { url, data: '', dataurl, known: dataurl ? [dataurl] : [] }
  })
  const current = Math.max(
    0,
    imageData.findIndex(({ url }) => url === cururl),
  )
  return { ...work, checkes, imageData, current, success: MARKING.untouched, error: '' }
}

/** Loads a picture once, and keeps it while it is needed. */
export function copyOf(picture: Picture): Promise<Blob> {
  picture.copy ??= files.blobOf(mediaAddress(picture.url)).catch((error) => {
    picture.copy = undefined
    throw error
  })
  return picture.copy
}

/** Removes large photos from memory, except those near the current one, and those whose strokes aren't saved yet. */
export function dropCopies(entries: Entry[], near: Picture[]): void {
  for (const picture of entries.flatMap(({ imageData }) => imageData))
    if (!picture.path && !near.includes(picture)) picture.copy = undefined
}

/**
 * Takes over the marks that are stored now. If a colleague has drawn on a picture since it was opened, the strokes
 * uploaded from here lack theirs. Marks already saved are part of the colleague's picture; the others are uploaded
 * again.
 */
export function takeStored(entry: Entry, checkes: Entry['checkes']): void {
  const recorded = marksOf(entry.checkes).map(({ check }) => check)
  for (const { url, check } of marksOf(checkes)) {
    const picture = entry.imageData.find((one) => one.url === url)
    if (!picture || !check || picture.known.includes(check)) continue
    picture.known.push(check)
    const unsent = recorded.includes(picture.check) ? undefined : picture.check
    const path = picture.path ?? unsent
    Object.assign(picture, { beneath: check, path, check: undefined, result: undefined })
  }
  entry.checkes = checkes
}

/** The pictures whose strokes aren't saved yet. */
export function unsavedIn({ checkes, imageData }: Entry): Picture[] {
  const recorded = marksOf(checkes).map(({ check }) => check)
  return imageData.filter(
    ({ data, path, check }) => Array.isArray(data) || path || (check && !recorded.includes(check)),
  )
}

/** Takes over what somebody else has changed. Unsaved strokes are kept, if their pictures still exist. */
export function renew(entry: Entry, stored: Work): void {
  takeStored(entry, stored.checkes)
  const unsaved = unsavedIn(entry)
  const imageData = entryOf(stored).imageData.map(
    (picture) => unsaved.find(({ url }) => url === picture.url) ?? picture,
  )
  const current = Math.max(0, Math.min(entry.current, imageData.length - 1))
  Object.assign(entry, stored, { imageData, current })
}

/**
 * The stored marks, updated with the changes made here. A picture that isn't uploaded yet keeps its old marks, and an
 * erased one those that a colleague has drawn meanwhile.
 */
export function setcheckes({ checkes, imageData }: Entry): Mark[] {
  const marks = new Map(marksOf(checkes).map((mark) => [mark.url, mark]))
  for (const { url, data, check, result, beneath } of imageData) {
    const stored = marks.get(url)?.check
    if (Array.isArray(data)) {
      if (!stored || stored !== beneath) marks.delete(url)
    } else if (data && (result || !marks.has(url))) marks.set(url, { url, check, result })
  }
  return [...marks.values()]
}

export function marksText(marks: Mark[]): string | null {
  return marks.length ? JSON.stringify(marks.map(({ url, check, result }) => ({ url, check, result }))) : null
}

export const differsFromStored = (entry: Entry): boolean =>
  marksText(setcheckes(entry)) !== marksText(marksOf(entry.checkes))

/** Whether all strokes are saved. */
export const isSettled = (entry: Entry): boolean =>
  !entry.imageData.some(({ path }) => path) && !differsFromStored(entry)

export const LEGEND = { 未批: '#f3f3f3', 已批: '#4cd964', 批改: '#dd524d', 上传: '#2979ff', 打回: '#7948ea' }

/** The colour of a student's name in the list. Unsaved marks take precedence over the grade. */
export function colorOf({ status, success }: Entry): string | undefined {
  if (success === MARKING.pending) return '#e43d33'
  if (status === WORK.graded) return '#18bc37'
  if (status === WORK.returned) return '#7948ea'
  return success > MARKING.untouched ? '#2979ff' : undefined
}
