import type { ExtractPublicPropTypes } from 'vue'

/** The properties of `qor-pick-field` that the fields built on it offer too. */
export const pickFieldProps = {
  text: { type: String, default: '' },
  placeholder: { type: String, default: '请选择' },
  label: { type: String, default: '' },
  compact: Boolean,
  clearable: Boolean,
  disabled: Boolean,
}

/** What such a field passes on unchanged. */
export function lookOf({
  placeholder,
  label,
  compact,
  clearable,
  disabled,
}: ExtractPublicPropTypes<typeof pickFieldProps>) {
  return { placeholder, label, compact, clearable, disabled }
}
