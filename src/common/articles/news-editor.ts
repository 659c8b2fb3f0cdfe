/** The editor of notices and news. */

import { defineComponent } from 'vue'
import { split } from '@/lib/text'
import { sameId } from '../list'
import { takeSharedFile } from '../shared-file'
import { articleEditor } from './editor'

/** An `articleEditor` that also takes files shared from other apps, and reloads a notice that was changed elsewhere. */
export const newsEditor = defineComponent({
  mixins: [articleEditor],
  events: {
    'repost-message'(file) {
      const isReader = this.params && this.noedit
      if (this.kind?.hasAttachments && !isReader) void takeSharedFile(this, file, 'attach')
    },
    'server-message'(notice) {
      const isMeant =
        notice?.type === 'BureauNotice' && split(notice.id).some((id) => sameId(id, this.params?.id))
      if (isMeant && !this.isSending) void this.getData({ refresh: 1 })
    },
  },
})
