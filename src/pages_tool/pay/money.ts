// People read and type yuan; the service counts whole fen.
import type { Loose } from '@/store'

/** NaN for what isn't a number. Rounded twice, since 1.005 × 100 is a little less than 100.5 in binary. */
export const toFen = (yuan?: Loose): number => Math.round(Number((Number(yuan ?? 0) * 100).toFixed(4)))

export const toYuan = (fen?: Loose): string => ((Number(fen) || 0) / 100).toFixed(2)

export const hasAmount = (yuan?: Loose): boolean => Boolean(toFen(yuan))

/** Typed, but negative or no number, such as "45,5" or "30元". */
export const isMistyped = (yuan?: Loose): boolean => !Number.isFinite(toFen(yuan)) || toFen(yuan) < 0

/** A typed amount with two decimals; anything else stays as typed. */
export const tidy = (yuan = ''): string => (hasAmount(yuan) ? toYuan(toFen(yuan)) : yuan)

export const sumYuan = (amounts: (Loose | undefined)[]): string =>
  toYuan(amounts.reduce<number>((sum, yuan) => sum + (toFen(yuan) || 0), 0))
