import type { ExtractPublicPropTypes } from 'vue'

/** The properties that `qor-pick-field` shares with the fields based on it. */
export const pickFieldProps = {
  text: { type: String, default: '' },
  placeholder: { type: String, default: '请选择' },
  label: { type: String, default: '' },
  compact: Boolean,
  clearable: Boolean,
}

/** The properties that such a field passes on unchanged. */
export function lookOf({
  placeholder,
  label,
  compact,
  clearable,
}: ExtractPublicPropTypes<typeof pickFieldProps>) {
  return { placeholder, label, compact, clearable }
}
