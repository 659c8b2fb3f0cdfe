import { typeDevices2 } from '../mixin-bluetooth'

/** A kind that has a slot for its bound device. */
export type Kind = keyof typeof typeDevices2

export const isKind = (type?: string): type is Kind => Object.hasOwn(typeDevices2, type ?? '')

export const KINDS = Object.keys(typeDevices2).filter(isKind)

/** The last two bytes of a MAC, with which some devices end their names. */
export const macTail = (mac: string): string => mac.replaceAll(':', '').slice(-4)
