import type { Loose } from '@/store'

export type TaskManager = {
  id: Loose
  uniquecode?: string
  memname?: string
  mobile?: string
  /** The name of the project. */
  name?: string
  role_id?: string
}

/** Groups managers by project, in the order in which they first occur; names that are whole numbers come first. */
export function getGroupData(
  managers: TaskManager[],
  search: string,
): { key: string; childs: TaskManager[] }[] {
  const groups: Record<string, TaskManager[]> = Object.create(null)
  for (const manager of managers) {
    if ([manager.memname, manager.mobile].some((text) => String(text ?? '').includes(search)))
      (groups[manager.name || ''] ??= []).push(manager)
  }
  return Object.entries(groups).map(([key, childs]) => ({ key, childs }))
}

/** An option for a receiver. The person comes first, so that only the end of a long project name is cut off. */
export function receiverOption({ id, name, role_id, memname = '' }: TaskManager) {
  const project = name || role_id
  return { value: Number(id), text: project ? `${memname}(${project})` : memname }
}

const TAB_LENGTH = 10

export const tabName = (text: string) => (text.length > TAB_LENGTH ? `${text.slice(0, TAB_LENGTH)}…` : text)
