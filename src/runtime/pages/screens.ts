import type { Component } from 'vue'
import type { Clock } from '../clock'
import { asPage, type Page } from './page'
import type { PagesSetup } from './types'

const LOAD_TIMEOUT = 60000

/** The components of the pages, each loaded when it is first needed. */
export class Screens {
  private readonly known = new Map<string, Component>()

  constructor(
    private readonly setup: PagesSetup,
    private readonly clock: Clock,
    private readonly onLoaded: (page: Page) => void,
  ) {}

  /** Loads a screen. If that fails, the next call tries again. */
  async fetch(route: string): Promise<Component> {
    const known = this.known.get(route)
    if (known) return known
    const { load, pageMixins = [] } = this.setup
    const module = await this.inTime(load(route))
    const component = asPage(module.default, pageMixins, this.onLoaded)
    this.known.set(route, component)
    return component
  }

  private inTime<T>(loading: Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const timer = this.clock.setTimeout(() => reject(new Error('timeout')), LOAD_TIMEOUT)
      void loading.then(resolve, reject).finally(() => this.clock.clearTimeout(timer))
    })
  }
}
