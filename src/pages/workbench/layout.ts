import { listIn } from '@/common/stored'
import { empty, isRecord } from '@/lib/utils'
import type { WorkbenchItem, WorkbenchSection } from './catalogue'

/** A section as it is stored. Modules are identified by their path. */
interface SavedSection {
  title: string
  functionList: Pick<WorkbenchItem, 'path' | 'show'>[]
}

/** Which modules are visible in the stored section, by path. */
function choiceOf(saved: unknown, title: string): Map<unknown, boolean> {
  if (!isRecord(saved) || saved.title !== title) return new Map()
  const entries = listIn(saved.functionList)
    .filter(isRecord)
    .filter(({ path }) => path)
  // If a path occurs several times, the first one counts.
  return new Map(entries.reverse().map(({ path, show }) => [path, !empty(show)]))
}

/** Applies the stored layout. Modules that it doesn't contain are visible. */
export function withLayout(sections: WorkbenchSection[], saved: unknown): WorkbenchSection[] {
  const kept = listIn(saved)
  return sections.map((section, position) => {
    const choice = choiceOf(kept[position], section.title)
    const functionList = section.functionList.map((entry) => ({
      ...entry,
      show: choice.get(entry.path) ?? entry.show,
    }))
    return { ...section, functionList }
  })
}

export function layoutOf(sections: WorkbenchSection[]): SavedSection[] {
  return sections.map(({ title, functionList }) => ({
    title,
    functionList: functionList.filter(({ path }) => path).map(({ path, show }) => ({ path, show })),
  }))
}
