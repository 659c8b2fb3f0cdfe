import { nextTick } from 'vue'
import { empty, isRecord, parse, toText } from '@/lib/utils'
import { pages } from '@/runtime/pages'
import { $uStore, state, type ContactBook, type ContactMember, type UserInfo } from '@/store'
import { appService, type App } from './app'
import { isParent, isStudent } from './contact-book'
import { withPictures } from './sign-in'
import {
  classesOf,
  departmentsOf,
  familyOfParent,
  familyOfStudent,
  leaveRoles,
  pickChild,
  pickClass,
  type ChildEntry,
  type OwnClass,
} from './user-contact'

/** The member's schools, classes, family and leave roles, kept in the store whichever page is open. */
interface Membership {
  /** Derives them from the address book; from the stored one unless another is given. */
  getUserContact(contact?: ContactBook): void
  /** Makes a child the current one (`vuex_child`), and its class with it (`vuex_classes`). */
  chooseChild(child: ChildEntry): void
  _keepChoice(): void
}

/** The current child and class, as a reload finds them. Another tab of the browser may show others. */
interface Choice {
  member?: string
  child: ChildEntry
  classes: Partial<OwnClass>
}

declare module './app' {
  interface App extends Membership {}
}

export const ownClasses = () => parse<OwnClass[]>(state.vuex_user.classArr, [])

/** The address book's classes. After a start it takes a while to come, and the stored ones serve until then. */
export const knownClasses = () =>
  empty(state.vuex_contact) ? ownClasses() : (state.vuex_contact.classes ?? [])

/** The class that the home page shows. A student's is not published in `vuex_classes`. */
export function currentClass(): Partial<OwnClass> {
  const { role, userInfo = {} } = state.vuex_user
  if (role !== 'stu') return state.vuex_classes
  const classes = ownClasses()
  return classes[pickClass(classes, [state.vuex_classes], userInfo)] ?? {}
}

export const ownChildren = () =>
  isParent(state.vuex_user.userInfo?.uniquecode) ? parse<ChildEntry[]>(state.vuex_user.child, []) : []

function storeSchools({ schooles }: ContactBook, lastUnit: App['globalData']['unit']): void {
  const { school } = state.vuex_user
  if (!schooles || empty(schooles)) {
    if (empty(school)) $uStore('vuex_user.school', lastUnit)
    return
  }
  const schools = schooles.map(withPictures)
  $uStore('vuex_user.schoolArr', schools)
  const isKnown = schools.some(({ id }) => toText(id) === toText(school?.id))
  if (empty(school) || !isKnown) $uStore('vuex_user.school', schools[0])
}

function storeFamily({ parent, child }: { parent: ContactMember[]; child: (ContactMember | ChildEntry)[] }) {
  $uStore('vuex_user.parent', parent)
  $uStore('vuex_user.child', child)
}

function chooseChild(child: ChildEntry): void {
  $uStore('vuex_child', { ...child })
  // A child that still waits for its class must not inherit its sibling's.
  const own = ownClasses().find(({ fromid }) => !empty(fromid) && fromid === child.classes?.fromid)
  $uStore('vuex_classes', { ...own })
}

/** Keeps the current class or child if the member still has it, else picks the likeliest. */
function chooseCurrent(own: UserInfo, classes: OwnClass[], before = currentChoice()): void {
  const { role, school } = state.vuex_user
  const child = pickChild(ownChildren(), before.child, school?.id)
  if (child || isParent(own.uniquecode)) chooseChild(child ?? {})
  else if (role === 'teach')
    $uStore('vuex_classes', { ...classes[pickClass(classes, [before.classes], own)] })
}

const currentChoice = (): Choice => ({
  member: state.vuex_user.userInfo?.uniquecode,
  child: state.vuex_child,
  classes: state.vuex_classes,
})

function keptChoice({ uniquecode }: UserInfo): Choice | undefined {
  const kept = pages.kept()
  return isRecord(kept) && kept.member === uniquecode ? (kept as unknown as Choice) : undefined
}

export default appService<Membership>({
  watch: {
    'vuex_user.userInfo.uniquecode'() {
      $uStore('vuex_classes', {})
      $uStore('vuex_child', {})
    },
    vuex_child: '_keepChoice',
    vuex_classes: '_keepChoice',
  },

  // After the next render, so that the watcher above has cleared the previous member's choices.
  events: {
    'contact-init'(this: App, contact: ContactBook) {
      void nextTick(() => this.getUserContact(contact))
    },
    'user-login'(this: App) {
      if (!empty(state.vuex_contact)) void nextTick(() => this.getUserContact())
    },
  },

  /** Until the address book arrives, the stored classes and children serve. */
  onLaunch() {
    const own = state.vuex_user.userInfo
    if (own && !empty(own)) chooseCurrent(own, ownClasses(), keptChoice(own))
  },

  methods: {
    chooseChild,

    _keepChoice() {
      const { member, child, classes } = currentChoice()
      const { fromid, classes: place } = child
      pages.keep({ member, child: { fromid, classes: { id: place?.id } }, classes: { id: classes.id } })
    },

    getUserContact(book = state.vuex_contact) {
      const own = state.vuex_user.userInfo
      if (!own || empty(own)) return
      storeSchools(book, this.globalData.unit)
      const classes = book.classes ? classesOf(book, own) : ownClasses()
      if (book.classes) $uStore('vuex_user.classArr', classes)
      if (book.departes) $uStore('vuex_user.depart', departmentsOf(book, own))
      if (isStudent(own.uniquecode)) storeFamily(familyOfStudent(book, own))
      if (isParent(own.uniquecode) && book.stumem)
        storeFamily(familyOfParent(book, own, state.vuex_user.regs ?? [], classes))
      chooseCurrent(own, classes)
      const { sender, classArr } = state.vuex_user
      $uStore('vuex_user.flag', leaveRoles({ own, sender, classes: classArr, departments: book.departes }))
    },
  },
})
