import { keepConfig, keptConfig } from '@/common/kept-config'
import { sameId } from '@/common/list'
import { empty, parse } from '@/lib/utils'
import type { Loose } from '@/store'

export type Department = { id: Loose; name: string; avatar?: string }

const SHORTCUTS = 3

/** Adds a department as the first shortcut on the home page, unless it is there already. */
export function keepDepartment(department: Department): void {
  const kept = parse<Department[]>(keptConfig('departList'), [])
  const recent = Array.isArray(kept) ? kept.filter((entry) => !empty(entry)) : []
  if (recent.some(({ id }) => sameId(id, department.id))) return
  keepConfig('departList', [{ ...department }, ...recent].slice(0, SHORTCUTS))
}
