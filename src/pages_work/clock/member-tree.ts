import type { ContactGroup, ContactMember } from '@/store/state'

/** A department, which has `children`, or a member. One member may stand under several departments. */
export interface TreeNode {
  id: string
  name: string
  disabled: boolean
  children?: TreeNode[]
}

/** A line of the unfolded tree. */
interface TreeRow {
  /** Unlike a member's id it occurs once. */
  key: string
  node: TreeNode
  /** Stands under a department. */
  isInner: boolean
  /** Of its card: a department with its members, or the members of none. */
  isFirst: boolean
  isLast: boolean
}

const DEPARTMENT = 3

/** The departments, then the members of none. */
export function getDataList(
  groups: ContactGroup[],
  members: ContactMember[],
  memUseList: string[],
  searchValue = '',
): TreeNode[] {
  const matches = ({ mobile, username }: ContactMember) =>
    [mobile, username].some((text) => String(text ?? '').includes(searchValue))
  const memberNode = ({ fromid = '', username = '' }: ContactMember): TreeNode => ({
    id: fromid,
    name: username,
    disabled: !memUseList.includes(fromid),
  })
  const departments = groups
    .filter(({ grouptype }) => Number(grouptype) === DEPARTMENT)
    .map(({ fromid = '', username = '', teleList = [] }) => {
      const children = teleList.filter(matches).map(memberNode)
      const disabled = children.every((child) => child.disabled)
      return { id: fromid, name: username, disabled, children }
    })
    .filter(({ children }) => !searchValue || children.length)
  const placed = new Set(departments.flatMap(({ children }) => children.map(({ id }) => id)))
  return [
    ...departments,
    ...members
      .filter(matches)
      .map(memberNode)
      .filter(({ id }) => !placed.has(id)),
  ]
}

const enabled = (nodes: TreeNode[] = []) => nodes.filter(({ disabled }) => !disabled)

/** Ticks are held by code, so they outlive a search that hides their member. */
export class MemberTree {
  treeData: TreeNode[] = []
  /** The rule's own members: they can be unticked, although the service doesn't offer them. */
  private own = new Set<string>()
  selected = new Map<string, boolean>()
  indeterminate = new Map<string, boolean>()

  get rows(): TreeRow[] {
    const departments = this.treeData.filter(({ children }) => children)
    const others = this.treeData.filter(({ children }) => !children)
    const cards = [...departments.map((node) => [node, ...(node.children ?? [])]), others]
    return cards.flatMap((nodes) =>
      nodes.map((node, at) => {
        const isInner = at > 0 && nodes !== others
        const key = isInner ? `${nodes[0].id}-${node.id}` : node.id
        return { key, node, isInner, isFirst: !at, isLast: at === nodes.length - 1 }
      }),
    )
  }

  get isAllSelected(): boolean {
    const nodes = this.tickable()
    return nodes.length > 0 && nodes.every(({ id }) => this.selected.get(id))
  }

  get codes(): string[] {
    return [...this.selected].filter(([id, isTicked]) => isTicked && id.startsWith('usr')).map(([id]) => id)
  }

  /** A department's mark always speaks of the members that are shown. */
  show(treeData: TreeNode[]) {
    this.treeData = treeData
    this.enableOwn()
    enabled(treeData).forEach((node) => this.updateNodeState(node))
  }

  preselect(codes: string[]) {
    // Ticks that come back after a reload may lack some of the rule's own.
    for (const code of codes) this.own.add(code)
    this.selected = new Map(codes.map((code) => [code, true]))
    this.indeterminate = new Map()
    this.enableOwn()
    for (const { id, children } of this.treeData) {
      const chosen = children?.filter((child) => codes.includes(child.id)) ?? []
      if (!chosen.length) continue
      this.selected.set(id, chosen.length === children?.length)
      this.indeterminate.set(id, true)
    }
  }

  private enableOwn() {
    for (const root of this.treeData) {
      const chosen = (root.children ?? [root]).filter(({ id }) => this.own.has(id))
      if (chosen.length) for (const node of [root, ...chosen]) node.disabled = false
    }
  }

  stateOf({ id }: TreeNode): 'true' | 'mixed' | 'false' {
    if (this.selected.get(id)) return 'true'
    return this.indeterminate.get(id) ? 'mixed' : 'false'
  }

  handleToggle(node: TreeNode) {
    if (!node.disabled)
      this.tick(node.children ? enabled(node.children) : [node], !this.selected.get(node.id))
  }

  toggleAll() {
    this.tick(this.tickable(), !this.isAllSelected)
  }

  private tickable(): TreeNode[] {
    return enabled(this.treeData).flatMap((node) => [node, ...enabled(node.children)])
  }

  private tick(nodes: TreeNode[], isTicked: boolean) {
    const ids = new Set(nodes.map(({ id }) => id))
    for (const id of ids) this.selected.set(id, isTicked)
    for (const root of this.treeData)
      if (root.children?.some(({ id }) => ids.has(id))) this.updateNodeState(root)
  }

  private updateNodeState({ id, children }: TreeNode) {
    if (!children) return
    const members = enabled(children)
    const ticked = members.filter((member) => this.selected.get(member.id)).length
    this.selected.set(id, ticked === members.length)
    this.indeterminate.set(id, ticked > 0 && ticked < members.length)
  }
}
