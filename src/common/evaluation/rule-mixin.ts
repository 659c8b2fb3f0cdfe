/** Loads a project's newest rule into `ruleData`, to be shown by `RuleBanner`. The page overrides `ruleQuery`. */
import { defineComponent } from 'vue'
import { isMissing, succeeded, type Paged } from '@/lib/http'
import type { Loose } from '@/store'
import type { EvaluateRule } from './records'
import { hasUnit } from './side'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Emitted when the user leaves the list of rules after a change. */
    refreshRule: [isChanged: boolean]
  }
}

export type RuleQuery = { school_id?: number; evaluate?: Loose }

export const ruleMixin = defineComponent({
  data: () => ({
    ruleData: undefined as EvaluateRule | undefined,
    toastsRuleFailure: true,
    ruleState: '' as '' | 'loading' | 'failed',
  }),
  computed: { ruleQuery: (): RuleQuery => ({}) },
  events: {
    refreshRule(isChanged) {
      if (isChanged) void this.getRuleList({ refresh: 1 })
    },
  },
  methods: {
    async getRuleList(more = {}) {
      const query = this.ruleQuery
      if (!hasUnit()) return
      this.ruleState = 'loading'
      const reply = await this.$fn.api.evaluateRuleIndex<Paged<EvaluateRule>>({ ...query, ...more })
      if (query.evaluate !== this.ruleQuery.evaluate) return
      this.ruleState = succeeded(reply) || isMissing(reply) ? '' : 'failed'
      if (succeeded(reply) && reply.data?.rows) this.ruleData = reply.data.rows[0]
      else if (this.toastsRuleFailure) this.$fn.toast(reply.msg)
    },

    /** Called when the user retries the list below the banner, so that the banner is reloaded as well. */
    retryRule() {
      if (this.ruleState === 'failed') void this.getRuleList()
    },
  },
})
