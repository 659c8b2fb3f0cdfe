import type { CSSProperties } from 'vue'
import { parse } from '@/lib/utils'
import type { FormContainer } from '../forms/form'
import { cssLength } from '../length'

type Length = string | number
type Side = '' | 'left' | 'top'
type LabelSettings = Pick<FormContainer, 'labelPosition' | 'labelWidth' | 'labelAlign'>

export interface RowLook {
  label: string
  labelPosition: Side
  labelWidth: Length
  labelAlign: string
  styles: CSSProperties
  margin: Length | null
  padding: Length | null
  contentAlign: string
}

const USUAL_LABEL_WIDTH = 70
const SIDES: Record<string, string> = { left: 'flex-start', center: 'center', right: 'flex-end' }

export function labelAlign(own: string, form?: LabelSettings): string {
  return SIDES[(form && (own || form.labelAlign)) ?? ''] ?? 'flex-start'
}

export function labelWidth({ label, labelWidth: own }: RowLook, form?: LabelSettings): string {
  if (!label) return 'auto'
  const width = own || form?.labelWidth || USUAL_LABEL_WIDTH
  return typeof width === 'number' ? `${width}px` : width
}

export function labelPosition(own: Side, form?: LabelSettings): 'left' | 'top' {
  return own || form?.labelPosition || 'left'
}

export function rowStyle(look: RowLook): CSSProperties {
  return {
    ...parse<CSSProperties>(look.styles, {}),
    margin: cssLength(look.margin),
    padding: cssLength(look.padding),
    ...(look.contentAlign && { textAlign: look.contentAlign as CSSProperties['textAlign'] }),
  }
}
