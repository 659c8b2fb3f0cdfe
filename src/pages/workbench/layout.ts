import { listIn } from '@/common/stored'
import { empty, isRecord } from '@/lib/utils'
import type { WorkbenchItem, WorkbenchSection } from './catalogue'

/** A section as it is kept on the server; its entries are known by their paths. */
interface SavedSection {
  title: string
  functionList: Pick<WorkbenchItem, 'path' | 'show'>[]
}

/** The choice for one section: by path, whether the tile is in sight. */
function choiceOf(saved: unknown, title: string): Map<unknown, boolean> {
  if (!isRecord(saved) || saved.title !== title) return new Map()
  const entries = listIn(saved.functionList)
    .filter(isRecord)
    .filter(({ path }) => path)
  // Of two entries with one path the first counts.
  return new Map(entries.reverse().map(({ path, show }) => [path, !empty(show)]))
}

/** The sections with the tiles that the person chose to see; what the choice doesn't know stays in sight. */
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
