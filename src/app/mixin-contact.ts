import type { ContactBook, ContactGroup, ContactMember } from '@/store'

export interface ContactStore {
  /** Takes in the address book as the service sends it; without one the stored book is worked out anew. */
  preContact(payload?: ContactBook): void
  /** Every chat group of the member, with its people; stores nothing. */
  saveGroupList(): ContactGroup[]
  /** Orders the groups, the stored ones unless a list is given, and stores or returns them. */
  sortGroupList(list?: ContactGroup[], returnOnly?: boolean): ContactGroup[] | undefined
  /** The people whom the member reaches outside these groups; stores nothing. */
  saveDataList(groups?: ContactGroup[]): ContactMember[]
}

declare module './app' {
  interface App extends ContactStore {}
}
