import type { InjectionKey } from 'vue'

/** Provided to components inside a card. */
export const cardKey: InjectionKey<boolean> = Symbol('card')
