/** Loads the past semesters that a statistics screen offers. */
import { defineComponent } from 'vue'
import { api } from '@/lib/api'
import { succeeded, type Paged } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { rowsIn } from '../stored'
import type { Semester } from './window'

/** In ms. The figures are loaded first. */
const SEMESTERS_DELAY = 1000

export const pastSemesters = defineComponent({
  data: () => ({
    /** Undefined until they are loaded. */
    semesterData: undefined as Semester[] | undefined,
  }),

  mounted() {
    this.$later(() => void this.semesterIndex(), SEMESTERS_DELAY)
  },

  methods: {
    /** A failure is only shown if the user is waiting for the list. */
    async semesterIndex(isAwaited = false) {
      if (!this.isLogin) return
      const reply = await api.semesterIndex<Paged<Semester>>({
        school_id: this.vuex_user.userInfo?.school_id,
        flag: 'semester',
      })
      if (succeeded(reply)) this.semesterData = rowsIn(reply.data?.rows)
      else if (isAwaited) toast(reply.msg)
    },

    /** For a tap that comes too early. Loads them again, as that may have failed. */
    awaitSemesters() {
      toast('正在加载中...')
      void this.semesterIndex(true)
    },
  },
})
