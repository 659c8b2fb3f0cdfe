import { run } from './gates'
import { parse, type Row } from './utils'

/**
 * The list of files in a screen's field. It is read again for each change, since the user may have added or removed
 * files.
 */
export class ScreenList<Item extends Row> {
  constructor(
    private readonly screen: object,
    private readonly field: string,
    /** The field that identifies an item. */
    private readonly key: keyof Item,
  ) {}

  read(): Item[] {
    return parse<Item[]>(Reflect.get(this.screen, this.field), [])
  }

  write(list: Item[]): void {
    Reflect.set(this.screen, this.field, parse(list, []))
  }

  has(item: Item): boolean {
    return this.read().some((other) => other[this.key] === item[this.key])
  }

  /** Changes an item. Returns false if the user has removed it. */
  change(item: Item, changes: Partial<Item>, tell?: (item: Item, index: number) => void): boolean {
    const isThis = (other: Item) => other[this.key] === item[this.key]
    const list = this.read()
    const index = list.findIndex(isThis)
    if (index < 0) return false
    const changed = { ...list[index], ...changes }
    run(() => tell?.(changed, index))
    this.write(this.read().map((other) => (isThis(other) ? changed : other)))
    return true
  }
}
