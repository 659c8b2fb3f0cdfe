import { defineComponent } from 'vue'
import { rows } from '@/app/contact-book'
import { hasCredentials } from '@/app/sign-in'
import { keepConfig, keptConfig } from '@/common/kept-config'
import { latestOnly } from '@/common/latest'
import { api } from '@/lib/api/start-up'
import { cache } from '@/lib/cache'
import { isMissing, succeeded, type Reply } from '@/lib/http'
import { empty, parse, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import type { Loose, Open } from '@/store'
import {
  bannerOf,
  changedRow,
  CHECKS,
  CIRCLE,
  circleRow,
  detailTab,
  noticeRow,
  NOTICES,
  picturesOf,
  type BannerItem,
  type CircleRow,
  type Entry,
  type NoticeRow,
  type Post,
} from './feed'

interface Department {
  id: Loose
  name: string
  avatar: string
}

interface News<T> {
  rows?: T[]
  /** Only sent with the bureau's news. */
  types?: Department[]
}

/** The rows of each menu. The bureau's list has the id 0. */
type Boards = Partial<Record<number, NoticeRow[]>>

interface Feed {
  owner: string
  boards: Boards
  campusCircleList: CircleRow[]
}

const BUREAU = 0
const ROWS = 3
const SHORTCUTS = 3
const OWN_PICTURES = 17

/** The storage key of the last loaded rows, which are shown until new ones arrive. */
const KEPT = 'home'
const KEEP_TIME = 7 * 24 * 3600
/** In ms. At the start, several events within this time request the lists, but only one does load them. */
const START_TIME = 10_000

/** The latest notices, checks and posts, with their pictures. */
export const news = defineComponent({
  data: () => ({
    menuid: NOTICES,
    boards: {} as Boards,
    campusCircleList: [] as CircleRow[],
    departList: [] as Department[],
    /** Whether the last request for a list has failed. */
    failed: {} as Record<number, boolean>,
    /**
     * The `owner` and session for whom both lists are being loaded, or were loaded a moment ago. With an expired session,
     * the service only returns what everybody may read, so a new one loads again.
     */
    loadingFor: '',
    latest: Object.fromEntries([NOTICES, CHECKS, CIRCLE, BUREAU].map((list) => [list, latestOnly()])),
    /** The id of the entry whose page is being opened. */
    detailid: 0 as unknown,
    /** The departments of the bureau. */
    moreList: [] as Department[],
  }),

  computed: {
    port(): string {
      return this.vuex_user.port || 'school'
    },
    board(): number {
      return this.port === 'bureau' ? BUREAU : this.menuid
    },
    dataList(): NoticeRow[] {
      return this.boards[this.board] ?? []
    },
    /** Identifies the member, school and portal that the rows are for. */
    owner(): string {
      const { userInfo, school } = this.vuex_user
      return [userInfo?.uniquecode, school?.id, this.port].join()
    },
    /** Whether an automatic sign-in is due: the stored token may have expired, so wait before loading. */
    isSignInDue(): boolean {
      const { signInCount, logining } = this.$app
      return this.isLogin && (logining || (!signInCount && hasCredentials(this.vuex_user)))
    },
    allList(): Record<number, (NoticeRow | CircleRow)[]> {
      return { [NOTICES]: this.boards[NOTICES] ?? [], [CIRCLE]: this.campusCircleList }
    },
    imgList(): BannerItem[] {
      return picturesOf(Object.values(this.allList).flat())
    },
    background(): BannerItem[] {
      return bannerOf(this.vuex_user.school?.background, this.imgList, this.getBackimg())
    },
  },

  watch: {
    owner() {
      this.departList = []
      this.takeShortcuts()
      this.showKept()
      // The school may not be loaded yet.
      if (!empty(this.vuex_user.school)) void this.load()
    },
    /** Load after the automatic sign-in, even if that has failed. */
    isSignInDue(isDue: boolean) {
      if (!isDue) void this.load()
    },
    /** Loads again when the network returns. */
    'vuex_device.netStatus'(status: number) {
      // A request made before the outage may never get a reply.
      if (status !== 2) this.loadingFor = ''
      else if (empty(this.vuex_user.school)) void this.$app.getSchool({})
      else void this.load()
    },
  },

  events: {
    'notices-missed'() {
      // If a sign-in is running, both lists are loaded at its end.
      if (this.isSignInDue) this.loadingFor = ''
      void this.getData()
      void this.circleData()
    },
  },

  onLoad() {
    this.showKept()
  },

  onShow() {
    this.takeShortcuts()
  },

  methods: {
    takeShortcuts() {
      const kept = keptConfig('departList')
      if (Array.isArray(kept)) this.departList = kept.filter((department) => !empty(department))
    },

    /** Shows the stored rows, unless they belong to another member. */
    showKept() {
      const kept = parse<Partial<Feed>>(cache.get(KEPT), {})
      const isOwn = kept.owner === this.owner
      this.boards = (isOwn && kept.boards) || {}
      this.campusCircleList = (isOwn && kept.campusCircleList) || []
      this.failed = {}
      if (kept.owner && !isOwn) cache.add(KEPT, null)
    },

    keep() {
      const { owner, boards, campusCircleList } = this
      const feed: Feed = { owner, boards, campusCircleList }
      cache.add(KEPT, feed, KEEP_TIME)
    },

    /** Loads the lists. Several events call this at the start, but it only loads once. */
    async load() {
      const reader = [this.owner, this.vuex_user.token].join()
      if (this.isSignInDue || this.loadingFor === reader) return
      this.loadingFor = reader
      await Promise.all([this.getData(), this.circleData()])
      const release = () => {
        if (this.loadingFor === reader) this.loadingFor = ''
      }
      if (Object.values(this.failed).some(Boolean)) release()
      else clock.setTimeout(release, START_TIME)
    },

    /** The data of a list's reply; undefined if it has failed or is outdated. */
    async ask<T>(
      list: number,
      request: (query: Open) => Promise<Reply<News<T>>>,
      query: Open,
    ): Promise<News<T> | undefined> {
      if (this.isSignInDue) return undefined
      const { owner } = this
      const { school } = this.vuex_user
      const reply = await this.latest[list](request({ ...query, schoolid: school?.id, page: 1, limit: ROWS }))
      if (!reply || owner !== this.owner) return undefined
      // Some services refuse to send an empty list.
      const isRefused = !succeeded(reply) && isMissing(reply)
      const data = isRefused ? { rows: [] } : succeeded(reply) && reply.data
      this.failed[list] = !data
      return data || undefined
    },

    async getData(options: Open = {}) {
      if (this.isGuest) return
      if (this.port === 'bureau') await this.getBureauData(options)
      else await this.getSchoolData(options)
    },

    async getSchoolData(query: Open = {}) {
      const { menuid } = this
      const memcode = this.vuex_user.userInfo?.uniquecode
      const isCheck = menuid === CHECKS
      const data = await this.ask<Entry>(menuid, isCheck ? api.checkList : api.noticeList, {
        ...query,
        menuid,
        memcode,
        ...(!isCheck && { typeid: 0 }),
      })
      if (!data) return
      this.boards[menuid] = rows(data.rows).map((row) => noticeRow(row, menuid))
      this.keep()
    },

    async getBureauData(query: Open = {}) {
      // Without a member, the service would call the sign-in expired, even right after signing out.
      if (!this.isLogin) return
      const memcode = this.vuex_user.userInfo?.uniquecode
      const data = await this.ask<Entry>(BUREAU, api.bureauNoticeIndex, {
        ...query,
        memcode,
      })
      if (!data) return
      this.moreList = rows(data.types)
        .filter((department) => !empty(department))
        .map((department, at) => ({
          ...department,
          avatar: department.avatar || `/static/app/images/depart${at % OWN_PICTURES}.png`,
        }))
      if (this.departList.length < SHORTCUTS) {
        this.departList = this.moreList.slice(0, SHORTCUTS)
        keepConfig('departList', this.departList)
      }
      this.boards[BUREAU] = rows(data.rows).map((row) => noticeRow(row))
      this.keep()
    },

    async circleData(query: Open = {}) {
      if (this.port === 'bureau') return
      const data = await this.ask<Post>(CIRCLE, api.circleList, query)
      if (!data) return
      this.campusCircleList = rows(data.rows).map((row) => circleRow(row, this.getBackimg()))
      this.keep()
    },

    selectMenu(menuid: number) {
      this.menuid = menuid
      void this.getData()
    },

    goDetail(row: NoticeRow | CircleRow | BannerItem, menuid?: number) {
      if (this.detailid) return
      if (this.port === 'bureau') this.goBureauDetail(row)
      else this.goSchoolDetail(row, menuid)
    },

    clickImage(entry: BannerItem) {
      if (Number(entry.id) > 0) this.goDetail(entry, entry.menuid)
    },

    /** Opens the page of an entry. Further taps are ignored until it is open or has failed. */
    openDetail(url: string, id: unknown, query: Open, events: Record<string, (record: Open) => void>) {
      this.detailid = id
      this.go(url, { query, events, complete: () => (this.detailid = 0) })
    },

    goSchoolDetail({ id, title }: Open, menuid?: number) {
      const tabitem = detailTab(menuid)
      if (!tabitem) return
      const changed = (record: Open) => {
        if (menuid === CIRCLE) this.campusCircleList = withChange(this.campusCircleList, record)
        else if (menuid) this.boards[menuid] = withChange(this.boards[menuid] ?? [], record)
      }
      const query = { tabitem, item: { id, title } }
      this.openDetail('/pages_index/smartCampus/detail', id, query, { updateCampus: changed })
    },

    goBureauDetail({ id, title, depart, scope, departname }: Open) {
      const query = { item: { id, title, depart, scope }, navTitle: departname }
      this.openDetail('/pages_index/bureau/detail', id, query, {
        updateBureau: (record) => (this.boards[BUREAU] = withChange(this.dataList, record)),
        delBureau: ({ ids }) =>
          (this.boards[BUREAU] = this.dataList.filter((other) => toText(other.id) !== toText(ids))),
      })
    },

    goBureau({ id, name }: Department) {
      this.go('/pages_index/bureau/index', { query: { title: name, id } })
    },

    goMoreBureau() {
      this.go('/pages_index/more', {
        success: ({ eventChannel }) => eventChannel.emit('moreList', this.moreList),
      })
    },

    /** The first character of the department that issued a row; '' if the row comes from the member's own level. */
    tagOf({ departname, level }: NoticeRow): string {
      const isFromElsewhere = (Number(level) || 0) !== (Number(this.vuex_user.userInfo?.level) || 0)
      return isFromElsewhere || this.port === 'bureau' ? toText(departname).slice(0, 1) : ''
    },
  },
})

function withChange<Row extends NoticeRow | CircleRow>(list: Row[], record: Open): Row[] {
  return list.map((row) => (toText(row.id) === toText(record.id) ? changedRow(row, record) : row))
}
