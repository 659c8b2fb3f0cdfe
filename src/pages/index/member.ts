import { defineComponent } from 'vue'
import { chosenSchool, currentClass, childrenByClass, ownClasses, showSchoolOf } from '@/app/membership'
import { childName, divisionOf, pickClass, type ChildEntry } from '@/app/user-contact'
import { getSystem, showActionSheet } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { $uStore, type Loose } from '@/store'

/** In ms. Another request for the same school within this time is ignored. */
const SAME_QUESTION_TIME = 100

/** Lets the user choose one of these, which may be replaced meanwhile, when the contact book is reloaded. */
async function pickOne<Item>(items: Item[], nameOf: (item: Item) => string): Promise<Item | undefined> {
  const choice = await showActionSheet(items.map(nameOf)).catch(() => undefined)
  return choice && items[choice.tapIndex]
}

/** Lets the member switch between classes or children on the home page, and loads the right school. */
export const member = defineComponent({
  data: () => ({
    schoolname: '',
    /** When each school was last requested, by its id. */
    askedAt: new Map<unknown, number>(),
    /** Whether the release notes are shown. */
    popShow: false,
    popStyle: 'text-align:left;',
    popData: { title: '新版本说明', cancelText: '我知道了', cancelColor: '#FB7299', content: '' },
  }),

  computed: {
    uniquecode(): string {
      return this.vuex_user.userInfo?.uniquecode ?? ''
    },
    classArr: ownClasses,
    childArr: childrenByClass,
    child(): ChildEntry {
      return this.vuex_child
    },
    classindex(): number {
      return pickClass(this.classArr, [this.vuex_classes], this.vuex_user.userInfo ?? {})
    },
    classes: currentClass,
    schoolId: chosenSchool,
    childname(): string {
      return childName(this.child)
    },
  },

  watch: {
    uniquecode() {
      this.schoolname = toText(this.vuex_user.school?.name)
    },
    classes: 'followClass',
    'vuex_user.depart': 'showDivision',
    /** Only now they are read: the dialog may have opened below another page. */
    popShow(isOpen: boolean) {
      if (!isOpen) $uStore('vuex_user.ver', getSystem('version'))
    },
  },

  onLoad() {
    this.showDivision()
    if (!empty(this.schoolId)) this.followClass()
  },

  methods: {
    showDivision() {
      this.schoolname = divisionOf(this.vuex_contact, this.vuex_user.userInfo ?? {}) || this.schoolname
    },

    followClass() {
      const { role } = this.vuex_user
      if (this.isLogin && (role === 'teach' || (role === 'parent' && !empty(this.schoolId))))
        this.followSchool(this.schoolId)
    },

    async changeClass() {
      const chosen = await pickOne(this.classArr, ({ classname }) => toText(classname))
      if (chosen) $uStore('vuex_classes', { ...chosen })
    },

    async changeChild() {
      const child = await pickOne(this.childArr, childName)
      if (child) this.$app.chooseChild(child)
    },

    /** Loads the school of the selected class or child, if it has changed. */
    followSchool(school_id?: Loose) {
      const { school } = this.vuex_user
      if (empty(school) || toText(school?.id) === toText(school_id)) return
      // If there is no class, load the member's own school or bureau.
      void this.getInit(empty(school_id) ? {} : { unit_id: school_id })
      // The reply may take long or get lost, and a letter written meanwhile must not go to the other child's school.
      showSchoolOf({ school_id: school_id || this.vuex_user.userInfo?.school_id })
    },

    async getInit(query: { unit_id?: Loose }) {
      const now = clock.now()
      if (now - (this.askedAt.get(query.unit_id) ?? 0) < SAME_QUESTION_TIME) return
      this.askedAt.set(query.unit_id, now)
      const before = this.vuex_user.school?.id
      const reply = await this.$app.getSchool(query).catch(() => undefined)
      // If another class was selected meanwhile, this reply has replaced its school, so load that again.
      if (!empty(this.schoolId) && toText(this.schoolId) !== toText(query.unit_id))
        this.followSchool(this.schoolId)
      if (!reply) return
      this.tellNews()
      // If the school is the same, they were already loaded at the start.
      if (toText(this.vuex_user.school?.id) !== toText(before)) void this.$app.getNoticeList({}, true)
    },

    /** Shows the release notes, once for each version. */
    tellNews() {
      const { appinfo, ver } = this.vuex_user
      if (!this.isLogin || empty(appinfo) || ver === getSystem('version')) return
      this.popData.content = toText(appinfo)
      this.popShow = true
    },
  },
})
