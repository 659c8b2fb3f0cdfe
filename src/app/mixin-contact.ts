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
  /** Takes over the contact book from the service, or processes the stored one again. */
  preContact(payload?: ContactBook): Promise<void>
  /** Returns all chat groups of the member, with their people. Stores nothing. */
  saveGroupList(): Promise<ContactGroup[]>
  /** Sorts the groups, by default the stored ones, and stores or returns them. */
  sortGroupList(list?: ContactGroup[], returnOnly?: boolean): ContactGroup[] | undefined
  /** Returns the people whom the member can contact outside these groups. Stores nothing. */
  saveDataList(groups?: ContactGroup[]): ContactMember[]
}

declare module './app' {
  interface App extends ContactStore {}
}

/** The raw state, as reading thousands of people through Vue's proxies is slow. */
const stored = toRaw(state)

const ownRecord = () => stored.vuex_user.userInfo ?? {}

/** Stores a list only if it has changed, since it may have megabytes, and writing it blocks the phone. */
function keep<Key extends 'vuex_group' | 'vuex_list'>(key: Key, list: (typeof stored)[Key]): void {
  if (!equal(stored[key], list)) $uStore(key, list)
}

/** Updates what others may change in the member's own record: today's duty, and the grades when a class moves up. */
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
      // Meanwhile, a newer contact book may have arrived, or the member may have signed out.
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
