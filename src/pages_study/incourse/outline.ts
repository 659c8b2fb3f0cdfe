import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { fileHtml, getFileArr, getHtmlText, getType, videoHtml, type Entry, type EntryFile } from '../entry'
import type { Reactions } from '../reactions'

export type Course = Reactions & {
  create_time?: Loose
  school_name?: string
  mem_name?: string
  /** For each group, its label and number. */
  keywords?: Record<string, [string, Loose]>
  list?: Entry[]
}

/** A file shown as a document. Its conversion is stored in the entry, at its position. */
export type ShownDocument = EntryFile & { entry: Entry; position: number }

export const RESOURCES = 0
export const TUTORIALS = 1
const GROUPS = [1, 2, 3, 4, 5]

export const hasTutorial = (entry: Entry): boolean => !empty(entry.tutorial)
const hasFiles = (entry: Entry) => getFileArr(entry.file).length > 0

/** The entries of a course in their groups. Keeps track of which group is open and which entry is shown. */
export class Outline {
  readonly labelArr: string[] = []
  readonly listArr: Entry[][]
  typeIndex = RESOURCES
  /** The position of the open group. */
  varlabelIndex = -1
  /** The entry whose files or tutorials are listed. */
  opened?: Entry
  /** The entry that is shown. */
  current?: Entry
  /** The entry last shown on each tab. */
  readonly lastShown: (Entry | undefined)[] = []
  /** The position of the file that is shown; -1 for the entry's own content. */
  fileIndex = -1
  videoIndex = -1
  htmltext = ''
  document?: ShownDocument

  constructor({ keywords, list }: Course = {}) {
    for (const [label, group] of Object.values(keywords ?? {})) {
      if (GROUPS.includes(Number(group))) this.labelArr[Number(group) - 1] = label
    }
    this.listArr = GROUPS.map((group) => (list ?? []).filter(({ reskey }) => Number(reskey) === group))
    const entries = this.listArr.flat()
    const first = entries.find((entry) => getHtmlText(entry) || hasFiles(entry))
    this.varlabelIndex = this.groupOf(first ?? entries[0])
    if (!first) return
    if (getHtmlText(first)) this.clickFileList(first)
    else this.clickFile(first, 0)
  }

  /** The groups of the current tab, up to the last one with a label. */
  get groups(): { index: number; label: string; entries: Entry[] }[] {
    return Array.from(this.labelArr, (label = '', index) => ({
      index,
      label,
      entries: this.entriesOf(index),
    })).filter(({ entries }) => entries.length)
  }

  get labelIndex(): number {
    return this.groupOf(this.current)
  }

  groupOf(entry?: Entry): number {
    return entry ? this.listArr.findIndex((group) => group.includes(entry)) : -1
  }

  entriesOf(group: number): Entry[] {
    return this.listArr[group].filter((entry) => this.typeIndex === RESOURCES || hasTutorial(entry))
  }

  clickLabel(group: number): void {
    this.varlabelIndex = group === this.varlabelIndex ? -1 : group
    this.opened = group === this.labelIndex ? this.current : this.entriesOf(group)[0]
  }

  clickList(entry: Entry): void {
    if (this.typeIndex === RESOURCES) this.clickFileList(entry)
    else this.opened = entry
  }

  /** Lists an entry's files. If it has nothing else, the current view doesn't change. */
  clickFileList(entry: Entry): void {
    this.opened = entry
    const html = getHtmlText(entry)
    if (!html && hasFiles(entry)) return
    this.fileIndex = -1
    this.show(entry, html)
  }

  clickFile(entry: Entry, position: number): void {
    const file = getFileArr(entry.file)[position]
    this.fileIndex = position
    if (getType(file.url) === 'fileother') this.show(entry, fileHtml(file))
    else this.show(entry, '', { ...file, entry, position })
  }

  /** Plays a tutorial, or the first one if there is none at this position. */
  clickVideo(entry: Entry, position: number): void {
    const videos = getFileArr(entry.tutorial)
    this.videoIndex = videos[position] ? position : 0
    const video = videos[this.videoIndex]
    this.show(entry, video ? videoHtml(video.url) : '')
  }

  /** Changes from an entry to the tutorial that belongs to it. */
  changeVideoList(entry: Entry): void {
    const position = this.positionBeside(entry)
    this.typeIndex = TUTORIALS
    this.clickVideo(entry, position)
  }

  /** The position of the current file or entry in the group of `entry`; 0 if it belongs to another group. */
  positionBeside(entry: Entry): number {
    const { current, labelIndex, fileIndex } = this
    if (!current || this.groupOf(entry) !== labelIndex) return 0
    return hasFiles(entry) ? fileIndex : this.listArr[labelIndex].indexOf(current)
  }

  clickType(tab: number): void {
    if (tab === this.typeIndex) return
    this.typeIndex = tab
    const entry = this.lastShown[tab] ?? this.listArr[0][0]
    this.show(undefined, '')
    if (!entry) return
    if (tab === TUTORIALS) return this.resumeTutorial(entry)
    if (getFileArr(entry.file)[this.fileIndex]) this.clickFile(entry, this.fileIndex)
    else this.clickFileList(entry)
  }

  resumeTutorial(entry: Entry): void {
    if (hasTutorial(entry)) return this.clickVideo(entry, this.videoIndex)
    const first = this.listArr.flat().find(hasTutorial)
    if (first) this.clickVideo(first, 0)
  }

  show(entry: Entry | undefined, htmltext: string, document?: ShownDocument): void {
    Object.assign(this, { current: entry, opened: entry, htmltext, document })
    if (!entry) return
    this.lastShown[this.typeIndex] = entry
    this.varlabelIndex = this.groupOf(entry)
  }
}
