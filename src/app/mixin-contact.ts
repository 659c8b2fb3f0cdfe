import { toRaw } from 'vue'
import { date } from '@/lib/time'
import { empty, equal, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { $uStore, state, type ContactBook, type ContactGroup, type ContactMember } from '@/store'
import { appService } from './app'
import { dutyMarks, dutyOn, readBook, tellsGroups, withDuty, withShortNames } from './contact-book'
import { contactsOf, groupsOf, splitGroups } from './contact-groups'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'contact-init': [book: ContactBook]
  }
}

interface ContactStore {
  /** Takes in the address book as the service sends it; without one it is rebuilt from the stored book. */
  preContact(payload?: ContactBook): Promise<void>
  /** Every chat group of the member, with its people; stores nothing. */
  saveGroupList(): Promise<ContactGroup[]>
  /** Orders the groups, the stored ones unless a list is given, and stores or returns them. */
  sortGroupList(list?: ContactGroup[], returnOnly?: boolean): ContactGroup[] | undefined
  /** The people whom the member reaches outside these groups; stores nothing. */
  saveDataList(groups?: ContactGroup[]): ContactMember[]
}

declare module './app' {
  interface App extends ContactStore {}
}

/** The records themselves: thousands of people are read here, and none of them through the store's watchers. */
const stored = toRaw(state)

const ownRecord = () => stored.vuex_user.userInfo ?? {}

/** These lists run to megabytes, and most fetches bring nothing new: writing them again would be felt. */
function keep<Key extends 'vuex_group' | 'vuex_list'>(key: Key, list: (typeof stored)[Key]): void {
  if (!equal(stored[key], list)) $uStore(key, list)
}

/** What others may change in the member's own record: today's duty, and the grades when a class moves up. */
function updateOwnRecord(onDuty: Map<string, string[]>, sent: ContactMember[] = []): void {
  const own = ownRecord()
  const codes = [...onDuty.values()].find((list) => list.includes(own.uniquecode ?? ''))
  const grade_ids = toText(sent.find(({ fromid }) => fromid === own.uniquecode)?.grade_ids)
  const updated = { ...own, ...(grade_ids && { grade_ids }), ...dutyMarks(own.uniquecode, codes) }
  if (!equal(own, updated)) $uStore('vuex_user.userInfo', updated)
}

export default appService<ContactStore>({
  methods: {
    async preContact(payload = {}) {
      if (empty(ownRecord())) return
      const book = readBook(Object.keys(payload).length ? payload : stored.vuex_contact)
      book.departes = withShortNames(book.departes)
      if (!empty(book.mems)) {
        const onDuty = dutyOn(date('www'), stored.vuex_user.duty)
        book.mems = withDuty(book.mems, onDuty)
        updateOwnRecord(onDuty, payload.mems && book.mems)
      }
      book.timestamp = clock.now()
      $uStore('vuex_contact', book)
      events.emit('contact-init', book)

      const groups = await this.saveGroupList()
      // By now there may be a newer one, or nobody's.
      if (stored.vuex_contact !== book) return
      if (!groups.length && tellsGroups(book)) keep('vuex_group', [])
      else this.sortGroupList(groups)
      keep('vuex_list', this.saveDataList(splitGroups(groups, ownRecord().schoolcode).others))
    },

    saveGroupList() {
      return groupsOf(stored.vuex_contact, ownRecord())
    },

    sortGroupList(list = [], returnOnly = false) {
      const groups = list.length ? list : stored.vuex_group
      const { first, others } = splitGroups(groups, ownRecord().schoolcode)
      const sorted = [...first, ...others]
      if (returnOnly) return sorted
      keep('vuex_group', sorted)
    },

    saveDataList(groups = []) {
      if (empty(ownRecord()) || empty(stored.vuex_contact)) return []
      return contactsOf(stored.vuex_contact, ownRecord(), groups.length ? groups : stored.vuex_group)
    },
  },
})
