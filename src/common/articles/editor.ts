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
import { getAttachData, getAttachList } from '../attachments'
import { textOf } from '../choices'
import { confirm } from '../dialogs'
import { WAITING } from '../editing'
import { semesterList } from '../evaluation/records'
import { openForm, sendForm } from '../forms/form'
import type { Newest } from '../forms/others'
import { latestOnly } from '../latest'
import { sameId } from '../list'
import { convertReply } from '../newest'
import { act, closePage } from '../sending'
import { rowsIn } from '../stored'
import { stateAfter } from '../stored-record'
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

/** A record's values of the choices that the form offers. */
const choicesOf = (record: Article, offered: Choices): Choices =>
  Object.fromEntries(
    Object.entries(record)
      .filter(([name]) => name in offered)
      .map(([name, value]) => [name, name === 'year' ? toText(value) : Number(value) || 0]),
  )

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
      this.fillIn(kind)
    },

    /** Fills the form: empty, or with the stored record. */
    fillIn(kind: ArticleKind, row?: Article) {
      const { params, choices } = this
      const { mark, fields } = kind
      // A text begun for one type of notice or one department must not appear in another's form.
      const target = row ? '' : (mark.typeid ?? fields.depart)
      openForm(this, {
        about: [mark.menuid ?? fields.evaluate, params?.id, target].map(toText),
        row,
        read: row && (() => kind.send('view', { ...params, refresh: 1 }) as Promise<Reply<Article>>),
        fields: (record: Article = {}) => ({
          title: record.title ?? '',
          content: record.content ?? '',
          choices: { ...choices, ...choicesOf(record, choices) },
          attach: this.filesOf(record),
        }),
        record: (filledIn, record): Article | string =>
          this.missingText(kind) || this.recordOf(kind, filledIn, record),
        add: (article) => kind.send('add', article),
        list: () => convertReply(kind.list(), (page) => ({ ...page, rows: rowsIn(page.rows).filter(isOwn) })),
        change: (article, { id }) => kind.send('update', { ...article, id }),
        names: FIELD_NAMES,
        texts: {
          'choices.type_id': (type: Loose) => textOf(kind.types, type),
          'choices.semester': (semester: Loose) => textOf(semesterList, semester),
          ...kind.texts,
        },
        onRestored: () => (this.isedit = true),
      })
    },

    async getData(more = {}) {
      this.recordState = 'loading'
      const { kind } = this
      const reply = kind && (await this.latestView(kind.send('view', { ...this.params, ...more })))
      if (!reply) return
      this.recordState = stateAfter(reply)
      if (!this.recordState) this.getDataDeal(kind, reply.data as Article)
    },

    getDataDeal(kind: ArticleKind, record: Article) {
      // Restoring unsent text would drop the files that are still uploading.
      const ownFiles = this.detaildata && this.hasOtherFiles ? this.attach : undefined
      this.detaildata = record
      this.fillIn(kind, record)
      if (ownFiles) this.attach = ownFiles
      this.noedit = !isOwn(record)
    },

    filesOf(record?: Article): AttachItem[] {
      return this.kind?.hasAttachments ? getAttachList(record?.attach).filter(({ url }) => url) : []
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

    recordOf(
      { fields, alwaysSendsAttach }: ArticleKind,
      { title, content, choices, attach }: Pick<typeof this, 'title' | 'content' | 'choices' | 'attach'>,
      stored?: Article,
    ): Article {
      const { userInfo, school } = this.vuex_user
      // The service removes a record's last file only if it gets an empty text.
      const sendsAttach = alwaysSendsAttach || attach.length > 0 || this.filesOf(stored).length > 0
      return {
        ...{ school_id: school?.id, mem_id: userInfo?.mem_id, time: getServerUnixTime() },
        ...fields,
        ...{ title, content, ...choices },
        ...(sendsAttach && { attach: getAttachData(attach) }),
      }
    },

    async submit() {
      const { kind, detaildata } = this
      if (!kind || empty(this.vuex_user.school)) return
      if (detaildata && !this.getedit) {
        this.dropDraft()
        return toast('无需更新')
      }
      const sent = await sendForm<Loose, Article, Article | undefined>(this, {
        ...WAITING,
        needsData: true,
        stays: false,
        loading: '提交中...',
      })
      if (!sent) return
      const { record, row, data } = sent
      const name = kind.types.find(({ value }) => value === record.type_id)?.text
      const event = kind.events[detaildata ? 'update' : 'add']
      this.leaveWith(event, { ...record, id: row?.id ?? data, ...(name && { name }) })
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
