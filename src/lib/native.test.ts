/*
 * Exercises `$native` through the runtime modules beneath it. The file test writes to the file
 * layer and feeds the path from a listing into the other operations, while the remaining tests
 * replace permissions, network, dialogs and links with spies and check what reaches them. `facts`
 * simulates the phone's system, and toasts are recorded instead of shown. The update test is one
 * sequence whose steps build on the handler's answers and the recorded calls of earlier steps.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { device, type SystemFacts } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { net } from '@/runtime/net'
import { permissions } from '@/runtime/permissions'
import { $native } from './native'
import { isNewer } from './updater'

const facts = (changes: Partial<SystemFacts>) => {
  // The facts are read before they are replaced, so fields that a test doesn't name keep their
  // current values. On a repeated call these include the earlier changes.
  const real = device.facts()
  vi.spyOn(device, 'facts').mockReturnValue({ ...real, ...changes })
}

beforeEach(() => {
  vi.spyOn(feedback, 'toast').mockReturnValue()
})

describe('File', () => {
  it('lists a folder by the paths that the other operations take', async () => {
    await files.write('_downloads/third/作业.pdf', 'text')
    // The expected list has one entry, so this also shows that subfolders are left out.
    await files.mkdir('_downloads/third/inner')
    const { children } = await $native.File.getFileList('_downloads/third')
    expect(children).toEqual([
      {
        name: '作业.pdf',
        fullPath: expect.any(String),
        time: expect.any(Date),
        size: 4,
        mime: 'application/pdf',
      },
    ])
    const [{ fullPath }] = children
    // A relative path and the local address below both resolve to the same full path as the
    // listing gives.
    expect($native.File.getFilePath('_downloads/third/作业.pdf')).toBe(fullPath)
    // There is nothing to compare: a rejection would fail the test.
    await $native.File.getFS(fullPath)
    const address = $native.File.getFileLocalURL(fullPath)
    expect(address).toMatch(/^blob:.*作业\.pdf$/)
    expect($native.File.getFilePath(address)).toBe(fullPath)

    await $native.File.remove(fullPath)
    // Once the file is gone, the asynchronous operations reject with an `errMsg`, while
    // `getFileLocalURL` returns an empty text instead of throwing.
    await expect($native.File.getFS(fullPath)).rejects.toHaveProperty('errMsg')
    await expect($native.File.remove(fullPath)).rejects.toHaveProperty('errMsg')
    await expect($native.File.getFileList('_downloads/none')).rejects.toHaveProperty('errMsg')
    expect($native.File.getFileLocalURL(fullPath)).toBe('')
  })
})

describe('notifications', () => {
  it('asks while the system would, and otherwise admits that a browser has no settings', async () => {
    const state = vi.spyOn(permissions, 'state').mockReturnValue('prompt')
    const request = vi.spyOn(permissions, 'request').mockResolvedValue('granted')
    // `openNotice` returns true as soon as the system is asked, without waiting for the answer.
    expect([$native.getNotice(), $native.openNotice()]).toEqual([false, true])
    expect(request).toHaveBeenCalledWith('notifications')
    state.mockReturnValue('denied')
    expect($native.openNotice()).toBe(false)
    // `openNotice` has already returned its result, and the toast may follow later, so this polls
    // for it.
    await vi.waitFor(() => expect(feedback.toast).toHaveBeenCalled())
    state.mockReturnValue('granted')
    expect($native.getNotice()).toBe(true)
  })
})

it('opens the store of the phone, and says so where there is none', async () => {
  const open = vi.spyOn(device, 'openUrl').mockResolvedValue()
  const target = { android: 'a.b', ios: '123', key: 'Torvane' }
  facts({ osName: 'android' })
  await $native.openMarket(target)
  facts({ osName: 'ios' })
  await $native.openMarket(target)
  facts({ osName: 'windows' })
  await $native.openMarket(target)
  // Two calls for three systems: Android gets the package name, iOS the numeric id, and Windows
  // opens nothing but gets a toast with the app's key.
  expect(open.mock.calls).toEqual([['market://details?id=a.b'], [expect.stringMatching(/^https:.*\/id123$/)]])
  expect(feedback.toast).toHaveBeenCalledWith(
    expect.objectContaining({ title: expect.stringContaining('Torvane') }),
  )
})

describe('update', () => {
  it.each([
    ['2.10', '2.9.3', true],
    ['2.3.5', '2.3.5', false],
    ['2.3', '2.3.5', false],
    ['2.3.5.1', '2.3.5', true],
    ['1.9', '2.0', false],
    ['next', '2.0', false],
  ])('%s against %s: %s', (version, current, newer) => {
    expect(isNewer(version, current)).toBe(newer)
  })

  it('hands over what is newer, and offers it only when the handler agrees', async () => {
    facts({ appVersion: '2.3.5', appWgtVersion: '2.3.5', osName: 'android' })
    // The mocked response refers to this object, so changing it further down changes what the next
    // request returns.
    const data: Record<string, unknown> = { versionName: '2.3.6', note: '更快' }
    const request = vi.spyOn(net, 'request').mockImplementation(async () => ({
      statusCode: 200,
      data: { status: 200, data },
      errMsg: 'request:ok',
    }))
    const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
    const openUrl = vi.spyOn(device, 'openUrl').mockResolvedValue()

    // The first call declines the update and later ones agree.
    const handler = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
    await $native.update(false, () => true)
    // Before `isNative` is mocked, `update` neither sends a request nor asks the user.
    expect([request.mock.calls, modal.mock.calls], 'of a browser').toEqual([[], []])
    vi.spyOn(device, 'isNative', 'get').mockReturnValue(true)
    await $native.update(false, handler)
    expect(request).toHaveBeenCalledWith(
      expect.objectContaining({ url: expect.stringMatching(/\/Base\/getSoftUpdate$/) }),
    )
    expect(handler).toHaveBeenCalledWith(data)
    // The handler received the data but returned false, so no dialog opens.
    expect(modal).not.toHaveBeenCalled()
    await $native.update(false, handler)
    expect(modal).toHaveBeenCalledWith(expect.objectContaining({ title: '发现新版本2.3.6', content: '更快' }))
    // The mocked dialog confirms, which leads to the store. Exactly one call also proves that the
    // declined round opened nothing.
    expect(openUrl).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^market:/))

    // The offered version now equals the installed one, so the handler gets undefined and a toast
    // says that the app is current.
    data.versionName = '2.3.5'
    await $native.update(true, handler)
    expect(handler).toHaveBeenLastCalledWith(undefined)
    expect(feedback.toast).toHaveBeenCalledWith(expect.objectContaining({ title: '当前已是最新版本' }))
    // The count still includes the earlier dialog, so one call means that this round added none.
    expect(modal).toHaveBeenCalledOnce()
  })
})
