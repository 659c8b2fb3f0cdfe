import { defineComponent } from 'vue'
import { withPictures } from '@/app/sign-in'
import { getSystem, showActionSheet } from '@/lib/uniapi'
import { empty, parse, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { $uStore, type ContactBook, type ContactMember, type Loose } from '@/store'
import {
  childName,
  classesOf,
  departmentsOf,
  divisionOf,
  familyOfParent,
  familyOfStudent,
  leaveRoles,
  pickChild,
  pickClass,
  type ChildEntry,
  type OwnClass,
} from './user-contact'

/** A school isn't asked for twice in one go. */
const SAME_QUESTION_TIME = 100

/** Who the member is to the school: works it out from the address book, and follows the picked class or child. */
export const member = defineComponent({
  data: () => ({
    schoolname: '',
    child: {} as ChildEntry,
    classes: {} as Partial<OwnClass>,
    classindex: 0,
    childArr: [] as ChildEntry[],
    /** When which school was asked for. */
    askedAt: new Map<unknown, number>(),
    /** The dialog that tells what is new in this version. */
    popShow: false,
    popStyle: 'text-align:left;',
    popData: { title: '新版本说明', cancelText: '我知道了', cancelColor: '#FB7299', content: '' },
  }),

  computed: {
    uniquecode(): string {
      return this.vuex_user.userInfo?.uniquecode ?? ''
    },
    classArr(): OwnClass[] {
      return parse<OwnClass[]>(this.vuex_user.classArr, [])
    },
    childname(): string {
      return childName(this.child)
    },
  },

  watch: {
    /** Nothing of one member stays for the next. */
    uniquecode() {
      const schoolname = toText(this.vuex_user.school?.name)
      Object.assign(this, { schoolname, child: {}, classes: {}, classindex: 0, childArr: [] })
      $uStore('vuex_classes', {})
    },

    child(child: ChildEntry) {
      $uStore('vuex_child', { ...child })
      if (empty(child) || !this.classArr.length) return
      // One that waits for its class must not go on with the class of the other.
      const own = this.classArr.find(({ fromid }) => !empty(fromid) && fromid === child.classes?.fromid)
      this.classes = own ?? {}
      $uStore('vuex_classes', { ...own })
      if (own) this.followSchool(own)
    },

    classes(entry: Partial<OwnClass>) {
      if (this.vuex_user.role !== 'teach') return
      const known = this.classArr.find(({ fromid }) => fromid === entry.fromid)
      $uStore('vuex_classes', empty(entry) ? {} : { ...entry, ...known })
      if (this.isLogin) this.followSchool(entry)
    },
  },

  /** Until the address book comes, the last one's findings serve. */
  onLoad() {
    if (!this.isLogin) return
    const { userInfo = {}, role, school } = this.vuex_user
    if (role === 'parent') {
      this.childArr = parse<ChildEntry[]>(this.vuex_user.child, [])
      this.child = pickChild(this.childArr, {}, school?.id) ?? {}
    } else if (this.classArr.length) {
      this.classindex = pickClass(this.classArr, [], userInfo)
      this.classes = this.classArr[this.classindex]
    }
  },

  methods: {
    /** Files what the address book says of the member; the stored one unless another is given. */
    getUserContact(contact?: ContactBook) {
      const own = this.vuex_user.userInfo
      if (!own || empty(own)) return
      const book = contact ?? this.vuex_contact
      this.takeSchools(book)
      const classes = this.takeClasses(book)
      if (!empty(book.departes)) {
        $uStore('vuex_user.depart', departmentsOf(book, own))
        this.schoolname = divisionOf(book, own) || this.schoolname
      }
      if (this.uniquecode.startsWith('stu')) this.takeFamily(familyOfStudent(book, own))
      if (this.uniquecode.startsWith('par')) {
        const family = familyOfParent(book, own, this.vuex_user.regs ?? [], classes)
        this.takeFamily(family)
        this.childArr = family.child
        const { school } = this.vuex_user
        const before = empty(this.child) ? this.vuex_child : this.child
        this.child = pickChild(family.child, before, school?.id) ?? this.child
      }
      const { sender, classArr } = this.vuex_user
      const flag = leaveRoles({ own, sender, classes: classArr, departments: book.departes })
      $uStore('vuex_user.flag', flag)
    },

    takeSchools({ schooles }: ContactBook) {
      const { school } = this.vuex_user
      if (!schooles || empty(schooles)) {
        if (empty(school)) $uStore('vuex_user.school', this.$app.globalData.unit)
        return
      }
      const schools = schooles.map(withPictures)
      $uStore('vuex_user.schoolArr', schools)
      const isKnown = schools.some(({ id }) => toText(id) === toText(school?.id))
      if (empty(school) || !isKnown) $uStore('vuex_user.school', schools[0])
    },

    takeClasses(book: ContactBook): OwnClass[] {
      const own = this.vuex_user.userInfo ?? {}
      if (empty(book.classes)) {
        this.classes = {}
        return []
      }
      const classes = classesOf(book, own)
      $uStore('vuex_user.classArr', classes)
      this.classindex = pickClass(classes, [this.classes, this.vuex_classes], own)
      this.classes = classes[this.classindex] ?? {}
      return classes
    },

    takeFamily({ parent, child }: { parent: ContactMember[]; child: (ContactMember | ChildEntry)[] }) {
      $uStore('vuex_user.parent', parent)
      $uStore('vuex_user.child', child)
    },

    changeClass({ tapIndex }: { tapIndex: number }) {
      if (this.classArr.length < 2) return
      this.classindex = tapIndex
      this.classes = this.classArr[tapIndex] ?? {}
    },

    async changeChild() {
      // The address book may come anew while the sheet is open.
      const children = this.childArr
      if (children.length < 2) return
      const choice = await showActionSheet(children.map(childName)).catch(() => undefined)
      const child = choice && children[choice.tapIndex]
      if (!child) return
      this.child = child
      if (empty(child.classmemstatus)) this.classes = child.classes ?? {}
    },

    /** A class or a child may be at another school than the one on show. */
    followSchool({ school_id }: { school_id?: Loose }) {
      const { school } = this.vuex_user
      if (empty(school) || toText(school?.id) === toText(school_id)) return
      // Without a class one is at one's own unit.
      void this.getInit(empty(school_id) ? {} : { unit_id: school_id })
    },

    async getInit(query: { unit_id?: Loose }) {
      const now = clock.now()
      if (now - (this.askedAt.get(query.unit_id) ?? 0) < SAME_QUESTION_TIME) return
      this.askedAt.set(query.unit_id, now)
      const reply = await this.$app.getSchool(query).catch(() => undefined)
      // Meanwhile another class may have been picked, and this school has just taken the place of its own.
      const { school_id } = this.classes
      if (!empty(school_id) && toText(school_id) !== toText(query.unit_id)) this.followSchool({ school_id })
      if (!reply) return
      this.tellNews()
      void this.$app.getNoticeList({}, true)
    },

    /** Once for each version. */
    tellNews() {
      const version = getSystem('version')
      const { appinfo, ver } = this.vuex_user
      if (empty(appinfo) || ver === version) return
      this.popData.content = toText(appinfo)
      this.popShow = true
      $uStore('vuex_user.ver', version)
    },
  },
})
