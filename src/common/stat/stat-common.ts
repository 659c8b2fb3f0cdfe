/** Loads the figures of a statistics screen and keeps its choices. */
import { defineComponent, type PropType } from 'vue'
import { succeeded, type Reply } from '@/lib/http'
import { go, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { choose, confirm } from '../dialogs'
import { reportFailure } from '../failure'
import { latestOnly } from '../latest'
import { closePage } from '../sending'
import {
  LIMITS,
  limitsFor,
  NO_FIGURES,
  rank,
  STAGE_KEY,
  type Label,
  type RankedRow,
  type StatTab,
} from './ranking'
import { pastSemesters } from './semesters'
import {
  ALL_SEMESTERS,
  getStarttime,
  RANGES,
  semesterName,
  stageLabels,
  THIS_ROUND,
  THIS_SEMESTER,
  type Semester,
} from './window'

const GUARD_TIME = 3000
const NONE = -1
const NO_ROUND = '未设置报名时间'

/** The state and the loading of a `StatScreen`. */
export const statCommon = defineComponent({
  mixins: [pastSemesters],
  props: {
    tabBars: { type: Array as PropType<StatTab[]>, required: true },
    /** The tab to start on. */
    index: { type: Number, default: 0 },
  },

  data() {
    return {
      navIndex: this.tabBars[this.index] ? this.index : 0,
      optIndex: 0,
      stageIndex: 0,
      timeitem: THIS_SEMESTER as string | Semester,
      limititem: LIMITS[0],
      figures: NO_FIGURES,
      /** The range, sub-tab and stage that `figures` belong to. */
      shown: {} as { timeitem?: string | Semester; optIndex?: number; stageIndex?: number },
      hasFailed: false,
      /** Shown in place of figures if the school hasn't set up something, so that retrying wouldn't help. */
      notice: '',
      /** The tapped segment, by which the ranking is filtered. */
      chartitem: undefined as Label | undefined,
      searchValue: '',
      searchShow: false,
      /** Whether the first reply for this tab has arrived. */
      inited: false,
      latest: latestOnly(),
      lastGuarded: -Infinity,
      cancelHeld: () => {},
    }
  },

  computed: {
    stageArr: stageLabels,
    tab(): StatTab {
      return this.tabBars[this.navIndex]
    },
    stageitem(): Label | undefined {
      return this.stageArr[this.stageIndex]
    },
    rangeText(): string {
      return typeof this.timeitem === 'string' ? this.timeitem : semesterName(this.timeitem)
    },
    teaches(): RankedRow[] {
      return rank(this.figures, this.chartitem, this.searchValue, this.limititem.value)
    },
  },

  mounted() {
    void this.getData(true)
  },

  methods: {
    /** Limits loads to one every 3 s. An earlier one is delayed, and replaces another that is still waiting. */
    isHeld(load: () => void): boolean {
      this.cancelHeld()
      if (!this.inited) return false
      const passed = clock.now() - this.lastGuarded
      if (passed < 0 || passed >= GUARD_TIME) {
        this.lastGuarded = clock.now()
        return false
      }
      toast('切换是3秒')
      this.cancelHeld = this.$later(load, GUARD_TIME)
      return true
    },

    async getData(isFirstLoad = false): Promise<void> {
      if (!this.isLogin) return
      this.latest.drop()
      if (this.isHeld(() => void this.getData())) return
      const { tab, timeitem, optIndex, stageIndex } = this
      Object.assign(this, { hasFailed: false, notice: '' })
      const reply = await this.latest(tab.load(this.params(), optIndex))
      if (!reply) return
      this.notice = reply.msg === NO_ROUND ? NO_ROUND : ''
      this.hasFailed = !succeeded(reply) && !this.notice
      this.inited ||= !this.hasFailed
      if (!succeeded(reply)) return this.showFailure(reply)
      if (optIndex !== this.shown.optIndex) this.chartitem = undefined
      this.shown = { timeitem, optIndex, stageIndex }
      this.figures = empty(reply.data) ? NO_FIGURES : tab.read(reply.data as never, optIndex)
      // The first stage is the kindergarten, which few schools have, so show the second one if there are no figures.
      if (
        !isFirstLoad ||
        !tab.keys?.includes(STAGE_KEY) ||
        this.figures.dataArr.length ||
        this.stageArr.length < 2
      )
        return
      this.stageIndex = 1
      await this.getData()
    },

    params(): object {
      const { school_id, mem_id } = this.vuex_user.userInfo ?? {}
      const hasStages = this.tabBars.some(({ keys }) => keys?.includes(STAGE_KEY))
      return {
        school_id,
        ...(hasStages && { schoolid: school_id, memid: mem_id, grade_id: this.stageitem?.key ?? '' }),
        ...getStarttime(this.timeitem),
      }
    },

    async showFailure(reply: Reply<unknown>) {
      // The old figures stay on screen, so go back to the choices that they belong to.
      if (this.figures.dataArr.length) Object.assign(this, this.shown)
      else if (this.notice) return
      if (reply.msg !== '未设置学期时间') return void reportFailure(reply)
      if (await confirm('设置学期时间')) go('/pages_tool/sharepwd')
      else closePage(this)
    },

    checkIndex() {
      this.inited = false
      this.figures = NO_FIGURES
      this.chartitem = undefined
      if (this.timeitem === THIS_ROUND && !this.tab.hasRound) this.timeitem = THIS_SEMESTER
      void this.getData()
    },

    setRange(range: string | Semester) {
      this.timeitem = range
      void this.getData()
    },

    async clickTime() {
      if (typeof this.timeitem !== 'string') return this.clickSemesters()
      const timeArr = RANGES.filter((range) => range !== THIS_ROUND || this.tab.hasRound)
      const range = timeArr[(await choose(timeArr)) ?? NONE]
      if (range === ALL_SEMESTERS) await this.clickSemesters()
      else if (range && range !== this.timeitem) this.setRange(range)
    },

    async clickSemesters() {
      const { semesterData } = this
      if (!semesterData) return this.awaitSemesters()
      if (!semesterData.length) {
        this.setRange(THIS_SEMESTER)
        return toast('没有以往学期时间')
      }
      const picked = await choose(['返回本学期', ...semesterData.map(semesterName)])
      if (picked !== undefined) this.setRange(semesterData[picked - 1] ?? THIS_SEMESTER)
    },

    async clickLimit() {
      const limitArr = limitsFor(this.figures.teachArr.length)
      this.limititem = limitArr[(await choose(limitArr.map(({ text }) => text))) ?? NONE] ?? this.limititem
    },

    getDataitem(key: string): string {
      return key === STAGE_KEY ? (this.stageitem?.name ?? '未知') : key
    },

    async clickOpt(index: number) {
      if (index !== this.optIndex) {
        this.optIndex = index
        this.chartitem = undefined
        return this.getData()
      }
      if (this.tab.keys?.[index] !== STAGE_KEY || !this.stageArr.length) return
      const picked = await choose(this.stageArr.map(({ name }) => name))
      if (picked === undefined || picked === this.stageIndex) return
      this.stageIndex = picked
      await this.getData()
    },

    clickSearch() {
      this.searchShow = !this.searchShow
      this.searchValue = ''
    },

    charDataClick({ currentIndex, legendIndex }: { currentIndex: number; legendIndex: number }) {
      if (currentIndex === NONE && legendIndex === NONE) this.chartitem = undefined
      else this.chartitem = this.figures.dataArr[currentIndex] ?? this.chartitem
    },
  },
})
