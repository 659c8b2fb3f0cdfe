import { nextTick } from 'vue'
import { unique } from '@/lib/rows'
import { empty, isRecord, parse, toText } from '@/lib/utils'
import { pages } from '@/runtime/pages'
import {
  $uStore,
  state,
  type ContactBook,
  type ContactMember,
  type Loose,
  type Open,
  type UserInfo,
} from '@/store'
import { appService, type App } from './app'
import { isParent, isStudent } from './contact-book'
import { withPictures } from './sign-in'
import {
  childrenOf,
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

/** The member's schools, classes, family and rights for leaves. They are kept in the store for all pages. */
interface Membership {
  /** Updates them from the contact book, by default the stored one. */
  getUserContact(contact?: ContactBook): void
  /** Selects a child (`vuex_child`) and its class (`vuex_classes`). */
  chooseChild(child: ChildEntry): void
  _keepChoice(): void
}

/** The selected child and class, restored after a reload. Other browser tabs may have selected others. */
interface Choice {
  member?: string
  child: ChildEntry
  classes: Partial<OwnClass>
}

declare module './app' {
  interface App extends Membership {}
}

export const ownClasses = () => parse<OwnClass[]>(state.vuex_user.classArr, [])

/** The classes in the contact book or, until that is loaded after a start, the stored ones. */
export const knownClasses = () =>
  empty(state.vuex_contact) ? ownClasses() : (state.vuex_contact.classes ?? [])

/** The class shown on the home page. For students, it isn't stored in `vuex_classes`. */
export function currentClass(): Partial<OwnClass> {
  const { role, userInfo = {} } = state.vuex_user
  if (role !== 'stu') return state.vuex_classes
  const classes = ownClasses()
  return classes[pickClass(classes, [state.vuex_classes], userInfo)] ?? {}
}

/** The school of the selected class or child. A child whose registration is still waiting has no class yet. */
export function chosenSchool(): Loose | undefined {
  const { school_id }: ChildEntry = state.vuex_user.role === 'parent' ? state.vuex_child : {}
  return currentClass().school_id || school_id
}

/** A parent's children for the home page's switcher, one entry per class: a child in two classes is listed twice. */
export const childrenByClass = () =>
  isParent(state.vuex_user.userInfo?.uniquecode) ? parse<ChildEntry[]>(state.vuex_user.child, []) : []

/** A parent's children, each once, as forms offer them. Until the contacts are loaded, returns those stored before. */
export function ownChildren(): ContactMember[] {
  const { vuex_contact: book, vuex_user } = state
  if (empty(book))
    return unique(childrenByClass(), 'fromid').map((child) => ({ ...child, classes: undefined }))
  return isParent(vuex_user.userInfo?.uniquecode) ? childrenOf(book, vuex_user.userInfo) : []
}

function storeSchools({ schooles }: ContactBook, app: App): void {
  const { school, role } = state.vuex_user
  if (!schooles || empty(schooles)) {
    if (empty(school)) $uStore('vuex_user.school', app.globalData.unit)
    return
  }
  const schools = schooles.map(withPictures)
  $uStore('vuex_user.schoolArr', schools)
  const isKnown = schools.some(({ id }) => toText(id) === toText(school?.id))
  if (!empty(school) && isKnown) return
  $uStore('vuex_user.school', schools[0])
  // A guest or former member has left the lists of another school, such as its types of leave.
  if (role === 'parent' && !empty(school)) app.getSchool({ unit_id: schools[0]?.id }).catch(() => undefined)
}

/** Makes the school of the selected class the current one, if the contact book contains it. */
export function showSchoolOf({ school_id }: { school_id?: Loose }): void {
  const { school, schoolArr } = state.vuex_user
  const known = parse<Open[]>(schoolArr, []).find(({ id }) => toText(id) === toText(school_id))
  if (known && toText(known.id) !== toText(school?.id)) $uStore('vuex_user.school', known)
}

function storeFamily({ parent, child }: { parent: ContactMember[]; child: (ContactMember | ChildEntry)[] }) {
  $uStore('vuex_user.parent', parent)
  $uStore('vuex_user.child', child)
}

function chooseChild(child: ChildEntry): void {
  $uStore('vuex_child', { ...child })
  // A child without a class yet must not get the class of a sibling.
  const own = ownClasses().find(({ fromid }) => !empty(fromid) && fromid === child.classes?.fromid)
  $uStore('vuex_classes', { ...own })
}

/** Keeps the selected class or child if it still exists; otherwise selects the most likely one. */
function chooseCurrent(own: UserInfo, classes: OwnClass[], before = currentChoice()): void {
  const { role, school } = state.vuex_user
  const child = pickChild(childrenByClass(), before.child, school?.id)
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

  // Runs after the next render, when the watcher above has reset the previous member's selection.
  events: {
    'contact-init'(this: App, contact: ContactBook) {
      void nextTick(() => this.getUserContact(contact))
    },
    'user-login'(this: App) {
      if (!empty(state.vuex_contact)) void nextTick(() => this.getUserContact())
    },
  },

  /** Until the contact book is loaded, use the stored classes and children. */
  onLaunch() {
    const own = state.vuex_user.userInfo
    if (!own || empty(own)) return
    const kept = keptChoice(own)
    chooseCurrent(own, ownClasses(), kept)
    // Another browser tab may have stored the school of another child.
    if (kept) showSchoolOf({ school_id: chosenSchool() })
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
      storeSchools(book, this)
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
