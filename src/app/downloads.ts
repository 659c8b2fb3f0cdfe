import { getFileInfo } from '@/lib/uniapi'
import { empty, parse } from '@/lib/utils'
import { $uStore, state, type DownloadedFile } from '@/store'
import { appService } from './app'

interface Downloads {
  getDownData(): DownloadedFile[]
  /** Returns the downloaded files, without those that no longer exist. */
  getDownlist(): Promise<DownloadedFile[]>
}

declare module './app' {
  interface App extends Downloads {}
}

export default appService<Downloads>({
  methods: {
    getDownData() {
      const list = Object.values(parse<DownloadedFile[]>(state.vuex_down, []))
      return list.filter(({ url, path }) => !empty(url) && !empty(path))
    },

    async getDownlist() {
      const list = this.getDownData()
      const gone = new Set<string>()
      for (const { url, path } of list) await getFileInfo(path).catch(() => gone.add(url))
      // Read the stored list again, since another download may have finished meanwhile.
      const present = this.getDownData().filter(({ url }) => !gone.has(url))
      $uStore('vuex_down', present)
      return present
    },
  },
})
