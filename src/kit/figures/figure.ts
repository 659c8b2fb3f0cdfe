import type { Tone } from '../tone'

/** An entry of `qor-figures`. */
export interface Figure {
  label: string
  value?: string | number | null
  unit?: string
  tone?: Tone
}
