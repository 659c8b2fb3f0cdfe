/** Which pages about leaves are offered to a member. */
import { knownClasses } from '@/app/membership'
import { $base } from '@/config/base'
import { split } from '@/lib/text'
import { state } from '@/store'
import { headsClass } from './chain'
import { BUSINESS_TRIP, LEAVE_CLASSES, STAFF_LEAVE, STUDENT_LEAVE, type LeaveClass } from './record'

interface Section {
  title: string
  tiles: { name: string; icon: string; color: string; url: string }[]
}

const ORANGE = '#f5b11f'
const GREEN = '#43cf7c'
const FULL_EDITIONS = ['Quistral', 'Torvane']

function leaveSection(classes: LeaveClass[]): Section {
  const tiles = classes.map((leaveclass) => {
    const { label, icon } = LEAVE_CLASSES[leaveclass]
    return { name: label, icon, color: ORANGE, url: `/pages_index/leave/leave?leaveclass=${leaveclass}` }
  })
  return { title: '请销假', tiles }
}

function listSection(name: string, icon: string, page: string): Section {
  return { title: name, tiles: [{ name, icon, color: GREEN, url: `/pages_index/leave/${page}` }] }
}

const APPROVAL = listSection('审批', 'icon-shenpi3', 'approval')
const COPIES = listSection('抄送', 'icon-chasong', 'ccer')

function staffSections(edition: string): Section[] {
  const roles = split(state.vuex_user.flag)
  const isFullEdition = FULL_EDITIONS.includes(edition)
  const classes: LeaveClass[] = []
  if (knownClasses().some(headsClass)) classes.push(STUDENT_LEAVE)
  if (isFullEdition) classes.push(STAFF_LEAVE, BUSINESS_TRIP)
  return [
    ...(roles.includes('leave') ? [leaveSection(classes)] : []),
    ...(roles.includes('approver') ? [APPROVAL] : []),
    ...(roles.includes('ccer') && isFullEdition ? [COPIES] : []),
  ]
}

export function sectionsOf(edition: string = $base.softname): Section[] {
  const { role } = state.vuex_user
  if (role === 'stu') return [leaveSection([STUDENT_LEAVE])]
  if (role === 'parent') return [leaveSection([STUDENT_LEAVE]), COPIES]
  // The staff's edition has no tile for leaves if one heads no class.
  return role === 'teach' ? staffSections(edition).filter(({ tiles }) => tiles.length) : []
}
