/** Keeps the newest rule of a page's project in `ruleData`, for its `RuleBanner`. The page overrides `ruleQuery`. */
import { defineComponent } from 'vue'
import { succeeded, type Paged } from '@/lib/http'
import type { Loose } from '@/store'
import type { EvaluateRule } from './records'
import { hasUnit } from './side'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** The rule list was left after a change. */
    refreshRule: [isChanged: boolean]
  }
}

export type RuleQuery = { school_id?: number; evaluate?: Loose }

export const ruleMixin = defineComponent({
  data: () => ({
    ruleData: undefined as EvaluateRule | undefined,
    toastsRuleFailure: true,
    ruleFailed: false,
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
      const reply = await this.$fn.api.evaluateRuleIndex<Paged<EvaluateRule>>({ ...query, ...more })
      if (query.evaluate !== this.ruleQuery.evaluate) return
      this.ruleFailed = !succeeded(reply)
      if (succeeded(reply) && reply.data?.rows) this.ruleData = reply.data.rows[0]
      else if (this.toastsRuleFailure) this.$fn.toast(reply.msg)
    },

    /** For the list below the banner: its retry brings back the rule as well. */
    retryRule() {
      if (this.ruleFailed) void this.getRuleList()
    },
  },
})
