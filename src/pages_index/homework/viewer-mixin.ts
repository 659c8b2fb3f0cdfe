import { defineComponent, type InjectionKey } from 'vue'
import { openFile } from '@/common/files'

export const viewerKey: InjectionKey<(file: object) => void> = Symbol('viewer')

/** For pages with a `qor-file-open`: cards open their files in it, and only one voice message plays at a time. */
export const viewerMixin = defineComponent({
  provide(): object {
    return { [viewerKey]: this.openFile, AudioContainer: new Map() }
  },
  methods: { openFile },
})
