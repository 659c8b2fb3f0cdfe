import type { ContactGroup, ContactMember } from '@/store/state'

/** A department with `children`, or a member. The same member may be in several departments. */
export interface TreeNode {
  id: string
  name: string
  disabled: boolean
  children?: TreeNode[]
}

/** A visible line of the tree. */
interface TreeRow {
  /** Unique, unlike a member's id. */
  key: string
  node: TreeNode
  /** Whether it is inside a department. */
  isInner: boolean
  /** Whether it is the first line on its card. There is a card for each department, and one for members without any. */
  isFirst: boolean
  isLast: boolean
}

const DEPARTMENT = 3

/** The departments, followed by members without any. */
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

/** The selection is stored by code, so it also includes members hidden by a search. */
export class MemberTree {
  treeData: TreeNode[] = []
  /** The rule's own members, who can be deselected even though the service doesn't list them. */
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

  /** Changes which members are visible. A department's check mark only depends on these. */
  show(treeData: TreeNode[]) {
    this.treeData = treeData
    this.enableOwn()
    enabled(treeData).forEach((node) => this.updateNodeState(node))
  }

  preselect(codes: string[]) {
    // After a reload, the selection may lack some of the rule's own members.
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
