import { defineComponent, type InjectionKey } from 'vue'
import { openFile } from '@/common/files'

export const viewerKey: InjectionKey<(file: object) => void> = Symbol('viewer')

/** For a page with a `qor-file-open`: its cards open their files there, and one of its voices plays at a time. */
export const viewerMixin = defineComponent({
  provide(): object {
    return { [viewerKey]: this.openFile, AudioContainer: new Map() }
  },
  methods: { openFile },
})
