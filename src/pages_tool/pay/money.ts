// Converts between yuan, as users see and type them, and fen, as whole numbers for the service.
import type { Loose } from '@/store'

/** Converts yuan to fen; NaN if it isn't a number. Rounded twice, as 1.005 × 100 is slightly less than 100.5. */
export const toFen = (yuan?: Loose): number => Math.round(Number((Number(yuan ?? 0) * 100).toFixed(4)))

export const toYuan = (fen?: Loose): string => ((Number(fen) || 0) / 100).toFixed(2)

export const hasAmount = (yuan?: Loose): boolean => Boolean(toFen(yuan))

/** Whether something was typed that isn't a valid amount, such as "45,5" or "30元". */
export const isMistyped = (yuan?: Loose): boolean => !Number.isFinite(toFen(yuan)) || toFen(yuan) < 0

/** Formats a typed amount with two decimals. Invalid texts are returned unchanged. */
export const tidy = (yuan = ''): string => (hasAmount(yuan) ? toYuan(toFen(yuan)) : yuan)

export const sumYuan = (amounts: (Loose | undefined)[]): string =>
  toYuan(amounts.reduce<number>((sum, yuan) => sum + (toFen(yuan) || 0), 0))
