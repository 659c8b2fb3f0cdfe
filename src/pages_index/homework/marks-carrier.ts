import { effectScope, watch } from 'vue'
import { uploadConfig } from '@/common/files'
import { sameId } from '@/common/list'
import { api } from '@/lib/api'
import { currentMember, succeeded } from '@/lib/http'
import { upload } from '@/lib/uniapi'
import { events } from '@/runtime/events'
import { files } from '@/runtime/files'
import { state } from '@/store'
import { forgetMarks, keepMarks } from './kept-marks'
import type { Carrier, MarksQueue } from './marks-queue'
import { readWorks } from './works'

/** Sends marks to the service, but only as long as the same member is signed in. */
export function serviceCarrier(): Omit<Carrier, 'merge' | 'onSaved'> {
  const checker = currentMember()
  const needChecker = () => {
    if (currentMember() !== checker) throw new Error('The teacher has signed out')
  }
  return {
    async stored(entry) {
      needChecker()
      const { works, msg } = await readWorks(entry)
      if (!works) throw new Error(msg)
      return works.find(({ id }) => sameId(id, entry.id))?.checkes
    },
    async upload(file, fields) {
      needChecker()
      const config = uploadConfig()
      const path = files.address(file, 'marks.png')
      const { data } = await upload(path, {
        ...config,
        formData: { ...config.formData, filerule: 'native', ...fields },
      }).finally(() => files.release(path))
      if (!succeeded(data) || !data.url) throw new Error(data.msg)
      return data.url
    },
    async send({ id }, checkes) {
      needChecker()
      return api.homeworkStudentCheck({ id, checker, checkes })
    },
    async keep(entry) {
      if (currentMember() === checker) await keepMarks(entry)
    },
    forget: forgetMarks,
  }
}

/**
 * After the page was closed, saves the remaining marks, retries when the network returns, and notifies the task's page.
 */
export function finishBehind(queue: Pick<MarksQueue, 'hasUnsent' | 'idle' | 'retry'>): void {
  const scope = effectScope(true)
  const finish = async (tried: Promise<void>) => {
    await tried
    if (queue.hasUnsent || !scope.active) return
    scope.stop()
    events.emit('editImage', 1)
  }
  scope.run(() => {
    watch(
      () => state.vuex_device.netStatus,
      (status) => status === 2 && finish(queue.retry()),
    )
    watch(currentMember, () => scope.stop())
  })
  void finish(queue.idle())
}
