/**
 * Reading, writing and removing an article, on one page with a preview and a form. Its template is an
 * `ArticleFrame`.
 *
 *   mixins: [articleEditor],
 *   onLoad({ item }) {
 *     this.openArticle(kind, parse(item))
 *   },
 */
import { defineComponent } from 'vue'
import type { AttachItem } from '@/kit/attach/item'
import { isMissing, type Paged, type Reply } from '@/lib/http'
import { getServerUnixTime } from '@/lib/time'
import { toast } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import type { PageEvent } from '@/runtime/pages/types'
import { state, type Loose, type Open } from '@/store'
import { recentRecord } from '../arrival'
import { getAttachData, getAttachList } from '../attachments'
import { textOf } from '../choices'
import { confirm } from '../dialogs'
import { WAITING } from '../editing'
import { semesterList } from '../evaluation/records'
import { latestOnly } from '../latest'
import { sameId } from '../list'
import { readRow, type Newest } from '../newest'
import { act, canSend, closePage } from '../sending'
import { stateAfter } from '../stored-record'
import { keepUnsent } from '../unsent'
import type { Article } from './article'
import { differs, dropDraft, keepDraft } from './draft'

/** The form's choices besides title and content. */
type Choices = { type_id?: number; upfrom?: number; scope?: number; year?: string; semester?: Loose }

export interface ArticleKind {
  send(action: 'view' | 'add' | 'update' | 'delete', params: object): Promise<Reply<unknown>>
  /** The events that tell the opener about a change. */
  events: Record<'add' | 'update' | 'delete', PageEvent>
  hasAttachments: boolean
  /** Sends the `attach` field even if there are no files and never were any. */
  alwaysSendsAttach?: boolean
  /** Lists the newest records, to find out whether a new one was stored although the reply got lost. */
  list(): Promise<Reply<Paged<Article>>>
  /** Identifies the drafts of this kind. */
  mark: Open
  /** Further fields that each record is sent with. */
  fields: Open
  /** The types to choose from. If there are any, one must be chosen. */
  types: { value: number; text: string }[]
  /** Functions that turn the values of further choices into text, by path, such as "choices.scope". */
  texts?: Newest['texts']
}

const FIELD_NAMES = {
  title: '标题',
  content: '内容',
  attach: '附件',
  'choices.type_id': '类型',
  'choices.upfrom': '上级',
  'choices.scope': '范围',
  'choices.year': '学年',
  'choices.semester': '学期',
}

const urlsOf = (list: AttachItem[]) => list.map(({ url }) => url).join()

/** Whether the member wrote the record. `mem_code` takes precedence over `mem_id`. */
export function isOwn({ mem_id, mem_code }: Article): boolean {
  const member = state.vuex_user.userInfo
  return empty(mem_code)
    ? !empty(mem_id) && sameId(mem_id, member?.mem_id)
    : sameId(mem_code, member?.uniquecode)
}

export const articleEditor = defineComponent({
  data: () => ({
    kind: undefined as ArticleKind | undefined,
    /** The query that loads the record; undefined for a new one. */
    params: undefined as Article | undefined,
    /** The record as it is stored, to compare the form with. */
    detaildata: undefined as Article | undefined,
    title: '',
    content: '',
    choices: {} as Choices,
    attach: [] as AttachItem[],
    isedit: false,
    noedit: true,
    /** Whether the page can be left without asking. */
    backFlag: true,
    latestView: latestOnly(),
  }),

  computed: {
    storedFiles(): AttachItem[] {
      return this.filesOf(this.detaildata)
    },
    hasOtherFiles(): boolean {
      return (
        urlsOf(this.attach) !== urlsOf(this.storedFiles) || this.attach.length !== this.storedFiles.length
      )
    },
    draft(): Article {
      const { title, content, choices } = this
      return { title, content, ...('type_id' in choices && { type_id: choices.type_id }) }
    },
    /** Whether there are changes to submit. */
    getedit(): boolean {
      if (!this.detaildata) return !this.params && (!empty(this.draft) || this.hasOtherFiles)
      return this.hasOtherFiles || differs({ ...this.draft, ...this.choices }, this.detaildata)
    },
    /** The properties of the `ArticleFrame`. */
    frame() {
      const { detaildata: record, noedit, getedit, isSending, recordState } = this
      return {
        ...{ record, noedit, getedit, isSending, recordState },
        isNew: !this.params,
        asksOnExit: !this.backFlag,
        onRetry: this.getData,
      }
    },
  },

  watch: {
    draft(draft: Article) {
      if (this.isedit && this.isLogin && this.kind)
        this.backFlag = !keepDraft(draft, this.detaildata, this.kind.mark)
    },
    // A file that another app shares while the preview shows needs the form, where its upload can be followed.
    hasOtherFiles(hasOtherFiles: boolean) {
      if (hasOtherFiles) this.isedit = true
    },
  },

  methods: {
    /** Opens the record that `params` asks for, or without `params` a form for a new one. Set `choices` first. */
    openArticle(kind: ArticleKind, params?: Article) {
      this.kind = kind
      this.params = params
      if (params) return void this.getData()
      this.isedit = true
      this.keepTyped()
    },

    keepTyped() {
      const { mark, fields } = this.kind ?? {}
      // A text begun for one type of notice or one department must not appear in another's form.
      const target = this.params ? '' : (mark?.typeid ?? fields?.depart)
      const about = [mark?.menuid ?? fields?.evaluate, this.params?.id, target].map(toText)
      keepUnsent(this, ['title', 'content', 'choices', 'attach'], {
        about,
        stored: Boolean(this.params),
        onRestored: () => (this.isedit = true),
      })
    },

    async getData(more = {}) {
      this.recordState = 'loading'
      const reply = this.kind && (await this.latestView(this.kind.send('view', { ...this.params, ...more })))
      if (!reply) return
      this.recordState = stateAfter(reply)
      if (!this.recordState) this.getDataDeal(reply.data as Article)
    },

    getDataDeal(record: Article) {
      // Restoring unsent text would drop the files that are still uploading.
      const ownFiles = this.detaildata && this.hasOtherFiles ? this.attach : undefined
      this.detaildata = record
      const { choices, ...fields } = this.fieldsOf(record)
      Object.assign(this, fields)
      this.choices = { ...this.choices, ...choices }
      this.keepTyped()
      if (ownFiles) this.attach = ownFiles
      this.noedit = !isOwn(record)
    },

    filesOf(record?: Article): AttachItem[] {
      return this.kind?.hasAttachments ? getAttachList(record?.attach).filter(({ url }) => url) : []
    },

    /** The form's fields, filled from a record. */
    fieldsOf(record: Article) {
      const { title = '', content = '' } = record
      return { title, content, choices: this.choicesOf(record), attach: this.filesOf(record) }
    },

    choicesOf(record: Article): Choices {
      const chosen = Object.entries(record).filter(([name]) => name in this.choices)
      return Object.fromEntries(
        chosen.map(([name, value]) => [name, name === 'year' ? toText(value) : Number(value) || 0]),
      )
    },

    newest(kind: ArticleKind): Newest {
      const view = () => kind.send('view', { ...this.params, refresh: 1 }) as Promise<Reply<Article>>
      const texts = {
        'choices.type_id': (type: Loose) => textOf(kind.types, type),
        'choices.semester': (semester: Loose) => textOf(semesterList, semester),
        ...kind.texts,
      }
      return { read: () => readRow(view(), this.fieldsOf), names: FIELD_NAMES, texts }
    },

    dropDraft() {
      dropDraft()
      this.backFlag = true
    },

    missingText({ types }: ArticleKind): string {
      if (!this.title.trim()) return '标题不可为空'
      if (!this.content) return '内容不能为空'
      return types.length && !this.choices.type_id ? '类型不能为空' : ''
    },

    recordOf({ fields, alwaysSendsAttach }: ArticleKind): Article {
      const { userInfo, school } = this.vuex_user
      const { title, content, choices, detaildata, attach } = this
      return {
        ...{ school_id: school?.id, mem_id: userInfo?.mem_id, time: getServerUnixTime() },
        ...fields,
        ...{ title, content, ...choices },
        // The service removes a record's last file only if it gets an empty text.
        ...((alwaysSendsAttach || attach.length > 0 || this.hasOtherFiles) && {
          attach: getAttachData(attach),
        }),
        ...(detaildata && { id: detaildata.id }),
      }
    },

    async submit() {
      const { kind } = this
      if (!kind || !canSend(this, WAITING) || empty(this.vuex_user.school)) return
      if (this.missingText(kind)) return toast(this.missingText(kind))
      if (this.detaildata && !this.getedit) {
        this.dropDraft()
        return toast('无需更新')
      }
      const action = this.detaildata ? 'update' : 'add'
      let record = this.recordOf(kind)
      const request = () => {
        record = this.recordOf(kind)
        return kind.send(action, record)
      }
      const reply = await act(this, request, {
        needsData: true,
        stays: false,
        loading: '提交中...',
        ...(action === 'add' ? { arrived: this.arrival(kind, record) } : { newest: this.newest(kind) }),
      })
      if (!reply) return
      const name = kind.types.find(({ value }) => value === record.type_id)?.text
      this.leaveWith(kind.events[action], { id: reply.data, ...record, ...(name && { name }) })
    },

    arrival({ list }: ArticleKind, record: Article) {
      const { title, attach } = record
      const content = toText(record.content).trim()
      const lookup = {
        list,
        time: ({ create_time, timestamp }: Article) => create_time ?? timestamp,
        isOwn,
        isSame: (row: Article) => !differs({ title, content, attach }, row),
      }
      return recentRecord<Article, unknown>(lookup, ({ id }) => id)
    },

    async delitem() {
      const { kind } = this
      const ids = this.detaildata?.id
      if (!kind || empty(ids)) return toast('无法删除')
      if (!(await confirm('确认删除'))) return
      const options = { ...WAITING, stays: false, reread: () => this.leaveDeleted(kind, ids) }
      if (await act(this, () => kind.send('delete', { ids }), options))
        this.leaveWith(kind.events.delete, { ids })
    },

    /** Closes the page if the record is gone, since an earlier deletion may have worked although its reply got lost. */
    async leaveDeleted(kind: ArticleKind, ids?: Loose) {
      const reply = await kind.send('view', { ...this.params, refresh: 1 })
      if (isMissing(reply)) this.leaveWith(kind.events.delete, { ids })
    },

    leaveWith(event: PageEvent, record: object) {
      this.dropDraft()
      this.eventChannel.emit(event, record)
      closePage(this)
    },
  },
})
