import type { InjectionKey } from 'vue'

/** Given to what stands in a card. */
export const cardKey: InjectionKey<boolean> = Symbol('card')
