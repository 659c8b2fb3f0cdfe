import { sameId } from '@/common/list'
import { listIn, rowsIn } from '@/common/stored'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { getFileArr, type EntryFile } from '../entry'
import { chosenFields, shortName } from '../filter'

export type Paper = { title?: string; paperfile?: string; answerfile?: string }

export type PaperList = {
  rows?: Paper[]
  total?: Loose
  subjectes?: { subject_id: Loose; subject_name: string }[]
  types?: Option[]
  provinces?: string[]
  yeares?: Loose[]
  grades?: { grade_id: Loose; grade_name: string }[]
}

type Option = { value: Loose; text: string }

const MOST_YEARS = 10
const NO_CHOICE = { subject_id: '', type: '', province: '', year: '', grade_id: '' }

export type PaperField = keyof typeof NO_CHOICE

const getProvinceName = (name: string): string => (name === '黑龙江省' ? '黑龙江' : name.slice(0, 2))

export const filesOf = ({ paperfile, answerfile }: Paper): EntryFile[] =>
  [paperfile, answerfile].flatMap(getFileArr)

/** The five filters. Their options come with the replies to the list's requests. */
export class PaperFilter {
  chosen = { ...NO_CHOICE }
  options: Record<PaperField, Option[]> = { subject_id: [], type: [], province: [], year: [], grade_id: [] }
  /** Whether the options belong to the selected subject. */
  private subjectPaperFlag = false
  private isAnswered = false

  /** `asked` contains the subject and grade with which the page was opened. */
  constructor(private asked: Record<string, string> = {}) {}

  get subjectPapername(): string {
    return shortName(this.textOf('subject_id')) || '学科'
  }

  get filtertext(): string {
    return [
      this.textOf('type') ?? '类型',
      this.textOf('province') ?? '全国',
      this.textOf('year') ?? '年份',
      this.textOf('grade_id') ?? '年级',
    ].join('·')
  }

  /** The query's fields. Initial values that aren't offered apply to all pages of the first list, and not afterwards. */
  fieldsFor(page: number): Record<string, string> {
    if (page === 1 && this.isAnswered) this.asked = {}
    return { ...chosenFields(this.asked), ...chosenFields(this.chosen) }
  }

  take({ subjectes, types, provinces, yeares, grades }: PaperList): void {
    this.options.subject_id = rowsIn(subjectes).map((one) => ({
      value: one.subject_id,
      text: one.subject_name,
    }))
    if (this.subjectPaperFlag) return
    this.options.type = listIn(types)
    this.options.province = listIn(provinces).map((value) => ({ value, text: getProvinceName(value) }))
    this.options.year = listIn(yeares)
      .slice(0, MOST_YEARS)
      .map((value) => ({ value, text: toText(value) }))
    this.options.grade_id = rowsIn(grades).map((one) => ({ value: one.grade_id, text: one.grade_name }))
    for (const field of ['subject_id', 'grade_id'] as const)
      if (this.textOf(field, this.asked[field])) this.chosen[field] ||= this.asked[field]
    this.subjectPaperFlag = this.isAnswered = true
  }

  chooseSubject(subject_id: string): void {
    this.chosen = { ...NO_CHOICE, subject_id }
    this.subjectPaperFlag = false
  }

  private textOf(field: PaperField, wanted = this.chosen[field]): string | undefined {
    return this.options[field].find(({ value }) => sameId(value, wanted))?.text
  }
}
