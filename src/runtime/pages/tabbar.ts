import { reactive } from 'vue'
import type { Outcome, TabBar, TabItem } from './types'

export interface Tab extends TabItem {
  visible: boolean
  badge: string
  dot: boolean
}

export class TabBarState implements TabBar {
  readonly tabs: Tab[] = reactive([])
  private readonly state = reactive({ visible: true })

  get visible(): boolean {
    return this.state.visible
  }

  fill(items: TabItem[]): void {
    this.tabs.splice(
      0,
      this.tabs.length,
      ...items.map((item) => ({ ...item, visible: true, badge: '', dot: false })),
    )
  }

  setItem({ index, ...change }: { index: number } & Partial<Tab>): Promise<Outcome> {
    return this.change('setTabBarItem', index, change)
  }

  setBadge({ index, text }: { index: number; text: string }): Promise<Outcome> {
    return this.change('setTabBarBadge', index, { badge: String(text) })
  }

  removeBadge({ index }: { index: number }): Promise<Outcome> {
    return this.change('removeTabBarBadge', index, { badge: '' })
  }

  showRedDot({ index }: { index: number }): Promise<Outcome> {
    return this.change('showTabBarRedDot', index, { dot: true })
  }

  hideRedDot({ index }: { index: number }): Promise<Outcome> {
    return this.change('hideTabBarRedDot', index, { dot: false })
  }

  show(): void {
    this.state.visible = true
  }

  hide(): void {
    this.state.visible = false
  }

  private async change(call: string, index: number, values: Partial<Tab>): Promise<Outcome> {
    const tab = this.tabs[index]
    if (!tab) throw { errMsg: `${call}:fail there is no tab ${index}` }
    // Undefined values leave the current ones unchanged.
    Object.assign(tab, Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)))
    return { errMsg: `${call}:ok` }
  }
}
