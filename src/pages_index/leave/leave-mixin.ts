import { defineComponent } from 'vue'
import { openFile } from '@/common/files'
import { decideOn } from '@/common/forms/decision'
import { unsentOf } from '@/common/forms/keep'
import { completeRows, listReply, removeRow, replaceRow, sameId } from '@/common/list'
import { convertReply, NEWEST, readAhead, rowIn } from '@/common/newest'
import { linkedTab, type Linked } from '@/common/notices'
import { confirmRecord } from '@/common/record-question'
import { act, type ActOptions, inRow } from '@/common/sending'
import { rowsIn } from '@/common/stored'
import type { Paged, Reply } from '@/lib/http'
import type { Row } from '@/lib/utils'
import type { Loose } from '@/store'
import { getItemData, type Entry, type LeaveRecord, type LeaveRow } from './record'
import { aboutLeave, factsOf, hasLeft, termsOf } from './texts'

const CLOSINGS = { endLeave: '销假', revokeLeave: '撤回' }

interface Answer {
  question: string
  /** At the gate, nobody gets out on a leave that can't be found. */
  atGate?: boolean
  /** Reads the leave again. */
  newest: () => Promise<Reply<LeaveRow>>
  /** The form with the text that goes along. */
  form?: object
  answer: (newest: LeaveRow) => Promise<Reply>
  notice: string
}

/** Shared by the lists of applicants, approvers and readers: loading, the open row, and changing rows. */
export const leaveMixin = defineComponent({
  provide: () => ({ AudioContainer: new Map() }),
  data: () => ({
    dataList: [] as LeaveRow[],
    navIndex: 0,
    searchValue: '',
    /** The id of the leave that a message links to, until the list is loaded. */
    msgid: '',
    /** Whether the service sends fewer rows on a page than it was asked for. */
    hasShortPages: false,
    /** The id of the open row. */
    extindex: 0 as Loose,
    /** Whether the open row shows the approvers and readers of the extension. */
    xujia: false,
  }),
  onLoad({ msgid = '' }) {
    this.msgid = msgid
  },
  methods: {
    openFile,

    /** Returns the reply's data, if it was shown. */
    async loadRows(
      page: number,
      limit: number,
      filter: Row,
      isShown: (row: LeaveRow) => boolean = () => true,
    ): Promise<Paged<LeaveRecord> | undefined> {
      if (!this.isLogin) return void this.completeData([])
      const { msgid, searchValue } = this
      const request = this.$fn.api.leaveIndex<Paged<LeaveRecord> & Linked>({
        page,
        limit,
        ...(page === 1 && { refresh: 1 }),
        ...filter,
        cachetime: 0,
        ...(searchValue && { leavename: searchValue }),
        ...(msgid && { msgid }),
      })
      const data = await listReply(this, request)
      if (!data) return undefined
      this.msgid = ''
      if (msgid) this.navIndex = linkedTab(data, '请假已经删除') ?? this.navIndex
      const rows = rowsIn(data.rows).map(getItemData)
      const isCut = page === 1 && rows.length < limit && rows.length < Number(data.total)
      if (isCut && !this.hasShortPages) {
        this.hasShortPages = true
        return void this.reloadList()
      }
      completeRows(this, rows.filter(isShown), data)
      return data
    },

    checkIndex() {
      this.msgid = ''
      this.extindex = 0
      this.searchValue = ''
      this.reloadList()
    },

    isOpen(row: LeaveRow): boolean {
      return sameId(row.id, this.extindex)
    },

    openRow(row: LeaveRow, xujia: boolean) {
      this.extindex = row.id ?? 0
      this.xujia = xujia
    },

    toggleRow(row: LeaveRow, xujia: boolean) {
      if (this.isOpen(row)) this.extindex = 0
      else this.openRow(row, xujia)
    },

    approverArr(row: LeaveRow): Entry[] {
      return this.xujia ? row.approver2 : row.approver
    },

    /** The current version of a row, as the list may have been refreshed during a dialog or request. */
    latest(row: LeaveRow): LeaveRow {
      return this.dataList.find(({ id }) => sameId(id, row.id)) ?? row
    },

    /** Asks a question about a leave. If the leave changes meanwhile, the question closes. */
    confirmLeave(row: LeaveRow, question: string, { atGate = false, warning = '' } = {}): Promise<boolean> {
      const content = [aboutLeave(this.latest(row), atGate), warning].filter(Boolean).join('\n')
      const facts = () => factsOf(this.dataList.find(({ id }) => sameId(id, row.id)))
      return confirmRecord(this, question, content, facts)
    },

    mergeRow(row: LeaveRow, changes: LeaveRecord) {
      replaceRow(this.dataList, getItemData({ ...this.latest(row), ...changes, id: row.id }))
    },

    /**
     * Removes a row from `tab`. If the user has changed tabs meanwhile, reloads the current one, as it may belong
     * there. Returns false if a refresh has already removed the row.
     */
    dropRow(row: LeaveRow, tab: number): boolean {
      if (tab === this.navIndex) return removeRow(this.dataList, row.id)
      this.refreshList()
      return true
    },

    /** One action at a time for each leave. */
    send<Data>(row: LeaveRow, request: () => Promise<Reply<Data> | undefined>, options: ActOptions<Data>) {
      return act(inRow(this, row), request, { busy: '请不要频繁操作', ...options })
    },

    /** Reads a leave again, from the list with this filter. Searching for the name finds it however long the list is. */
    newest({ id, name }: LeaveRow, filter: Row): Promise<Reply<LeaveRow>> {
      const query = { ...NEWEST, ...filter, leavename: name, cachetime: 0 }
      return convertReply(rowIn(this.$fn.api.leaveIndex<Paged<LeaveRecord>>(query), id), getItemData)
    },

    /** Asks, and sends an approver's or reader's answer if the leave is still as it was read. */
    async answerLeave(row: LeaveRow, { question, atGate, newest, form, answer, notice }: Answer) {
      const reading = readAhead(newest)
      if (!(await this.confirmLeave(row, question, { atGate }))) return undefined
      const decision = {
        newest: reading,
        // Not the status: the service itself refuses an answer to a leave that has been decided or withdrawn.
        factsOf: termsOf,
        show: (leave: LeaveRow) => this.mergeRow(row, leave),
        text: form && unsentOf(form),
        missing: atGate ? '请假已有变动' : undefined,
      }
      return this.send(row, () => decideOn(this.latest(row), decision, answer), { notice })
    },

    /** Ends or revokes a leave, after asking. Returns the changed fields if successful. */
    async closeLeave(row: LeaveRow, operation: keyof typeof CLOSINGS): Promise<LeaveRecord | undefined> {
      const isLate = operation === 'revokeLeave' && hasLeft(this.latest(row))
      const warning = isLate ? '门卫已放行，可能已经离校' : ''
      if (!(await this.confirmLeave(row, `确认${CLOSINGS[operation]}`, { warning }))) return undefined
      const mid = this.vuex_user.userInfo?.uniquecode
      const options = { needsData: true, notice: `已经${CLOSINGS[operation]}` }
      const request = () => this.$fn.api[operation]<LeaveRecord>({ id: row.id, mid })
      return (await this.send(row, request, options))?.data
    },
  },
})
