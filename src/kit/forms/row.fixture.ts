import { defineComponent, h, inject, type PropType } from 'vue'
import { formKey, keyOf, valueOf, type FieldName } from './form'
import { converted, isRequired, type Fault } from './rules'

/** The plainest row that a form works with, for tests and the gallery. */
export default defineComponent({
  name: 'PlainRow',
  props: {
    name: { type: [String, Array] as PropType<FieldName>, default: '' },
    label: { type: String, default: '' },
  },
  setup: () => ({ form: inject(formKey)! }),
  data: () => ({ message: '' }),
  created() {
    this.form.rows.push(this)
    this.$watch(
      () => valueOf(this.form.model, this.name),
      (value) => {
        this.form.values[keyOf(this.name)] = converted(value, this.form.rulesOf(this.name))
        this.message = ''
      },
      { immediate: true },
    )
  },
  beforeUnmount() {
    this.form.rows = this.form.rows.filter((row) => row !== this)
    delete this.form.values[keyOf(this.name)]
  },
  methods: {
    async onFieldChange(value: unknown): Promise<Fault | null> {
      const fault = this.form.check(this.name, value)
      this.message = fault?.errorMessage ?? ''
      return fault
    },
  },
  render() {
    const mark = isRequired(this.form.rulesOf(this.name)) ? h('b', { style: 'color: var(--bad)' }, '*') : ''
    return h('div', { style: 'padding-bottom: 30px; position: relative' }, [
      h('span', [mark, this.label]),
      this.$slots.default?.(),
      h(
        'small',
        { role: 'alert', style: 'position: absolute; bottom: 7px; left: 0; color: var(--bad)' },
        this.message,
      ),
    ])
  },
})
