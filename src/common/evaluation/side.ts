/**
 * From where the member looks at an evaluation. On the school side a unit files evidence for the bureau above it; on
 * the bureau side a bureau reads that of its schools. A bureau is on the school side while it does its superior's work.
 */
import { defineComponent } from 'vue'
import { empty } from '@/lib/utils'
import { pages } from '@/runtime/pages'
import { $uStore, state, type Loose } from '@/store'

/** The `school_id` that a bureau's lists are loaded with until it has chosen a school, and the name shown until then. */
export const NO_SCHOOL = '-1'
export const NO_SCHOOL_NAME: string = import.meta.env.VITE_DEFAULT_SCHOOL || '请选择学校'

export const hasUnit = (): boolean => !empty(state.vuex_user.school)

export const isBureauPort = (): boolean => state.vuex_user.port === 'bureau'

export const isBureauSide = (): boolean => isBureauPort() && empty(state.vuex_device.workbenchup)

/** For pages that differ between the two sides. It keeps the side in the page's query, so that it survives a reload. */
export const sideMixin = defineComponent({
  onLoad({ workbenchup }) {
    if (!isBureauPort()) return
    const { workbenchup: isUp } = state.vuex_device
    if (workbenchup) $uStore('vuex_device.workbenchup', 1)
    else if (isUp) pages.keepQuery({ ...this.$page.options, workbenchup: 1 }, this.$page)
  },
})

/** The unit's level: 0 for a school, 1 for a bureau with schools below it, higher for a bureau above other bureaus. */
export function unitlevel(): number {
  const { userInfo, school } = state.vuex_user
  return userInfo?.uniquecode?.startsWith('usr') ? Number(school?.level) || 0 : 0
}

/** Whether both units are bureaus: then there are no semesters, grades or subjects to choose. */
export const workbenchup2 = (): boolean =>
  unitlevel() > 1 || (unitlevel() === 1 && !empty(state.vuex_device.workbenchup))

function unitId(isOwn: boolean): number {
  const { school } = state.vuex_user
  return Number(isOwn ? school?.id : school?.bureau) || 0
}

export const superior = (): number => unitId(false)

/** The bureau whose projects, items and rules are shown. */
export const evaluatorBySide = (): number => unitId(isBureauSide())

/** The bureau whose rules are shown in the supervision and rule lists, where a bureau always sees its own. */
export const evaluatorByPort = (): number => unitId(isBureauPort())

/** The query fields that select whose evidence is listed. */
export const unitFields = (chosenSchool: Loose) => ({
  bureau: evaluatorBySide(),
  school_id: isBureauSide() ? chosenSchool : unitId(true),
})

/** The author's fields, sent with every new record. */
export const ownerFields = () => ({
  school_id: state.vuex_user.school?.id,
  mem_id: state.vuex_user.userInfo?.mem_id,
})
