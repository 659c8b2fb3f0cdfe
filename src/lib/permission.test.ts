/*
 * Runs the permission helpers against a pretend phone, whose state for each kind is held in
 * `phone`. The spies on `permissions` read that record whenever they are called, so a request
 * reports a state but never changes it. Keywords, groups and Android names go in; codes and lists
 * of full Android names come out. Counting the calls to `request` and the dialog shows whether the
 * user would have been asked.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { permissions, type PermissionKind, type PermissionState } from '@/runtime/permissions'
import {
  checkAndroidPermission,
  iosPermissionStatus,
  judgePermission,
  permissionInfo,
  requestAndroidPermissions,
  showPermissionDenied,
} from './permission'

const PREFIX = 'android.permission.'

/**
 * A kind that isn't listed counts as "denied", which the system no longer asks about. "prompt" is
 * still open.
 */
let phone: Partial<Record<PermissionKind, PermissionState>>
const stateOf = (kind: PermissionKind) => phone[kind] ?? 'denied'
const modal = (confirm: boolean) =>
  vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm, cancel: !confirm })

beforeEach(() => {
  phone = { camera: 'granted', microphone: 'prompt', files: 'granted' }
  vi.spyOn(permissions, 'state').mockImplementation(stateOf)
  vi.spyOn(permissions, 'check').mockImplementation(async (kind) => stateOf(kind))
  vi.spyOn(permissions, 'request').mockImplementation(async (kind) => stateOf(kind))
})

// A full Android name is compared in capitals and with the whole entry. So READ_CONTACTS finds
// nothing, because that entry holds two names joined by a comma. "constructor" makes sure that
// inherited properties don't pass for keywords.
it.each([
  [`${PREFIX}access_fine_location`, 'LOCATION_SOURCE_SETTINGS'],
  [`${PREFIX}CAMERA`, ''],
  [`${PREFIX}READ_CONTACTS`, {}],
  ['camera', { text: '摄像头', permission: 'CAMERA', action: '' }],
  ['constructor', {}],
  ['', {}],
  [5, {}],
])('knows about %s', (keyword, info) => {
  expect(permissionInfo(keyword)).toEqual(info)
})

describe('a request', () => {
  it('tells granted, refused now and refused for good apart', async () => {
    expect(await requestAndroidPermissions(['camera', 'STORAGE'])).toMatchObject({
      code: 1,
      message: '已获取权限',
      deniedAlways: [],
    })
    // The microphone is still at "prompt" after the request, so it could be asked about again.
    // That makes the code 0, although the camera was granted.
    expect(await requestAndroidPermissions('camera,record')).toMatchObject({
      code: 0,
      granted: [`${PREFIX}CAMERA`],
      deniedPresent: [`${PREFIX}RECORD_AUDIO`],
    })
    expect(await requestAndroidPermissions(`${PREFIX}ACCESS_FINE_LOCATION`)).toMatchObject({
      code: -1,
      deniedAlways: [`${PREFIX}ACCESS_FINE_LOCATION`],
    })
  })

  it('tells whoever listens what became of it', async () => {
    const listener = vi.fn()
    // `onTestFinished` runs what `on` returns even if an expectation fails, so the listener
    // doesn't outlive this test.
    onTestFinished(events.on('permission-complete', listener))
    await requestAndroidPermissions('camera,record,contact')
    expect(listener).toHaveBeenCalledWith({
      [`${PREFIX}CAMERA`]: 'grant',
      [`${PREFIX}RECORD_AUDIO`]: 'denied',
      [`${PREFIX}READ_CONTACTS`]: 'denied',
      [`${PREFIX}WRITE_CONTACTS`]: 'denied',
    })
  })

  it('asks once for several names of one thing, and nothing when a name is unknown', async () => {
    await requestAndroidPermissions('LOCATION_WHEN_IN_USE')
    expect(permissions.request).toHaveBeenCalledOnce()
    // Names are resolved before anything is asked, so one unknown name also stops the request for
    // the camera. The count below therefore stays at one.
    await expect(requestAndroidPermissions('camera,nonsense')).rejects.toMatchObject({ code: -2 })
    await expect(requestAndroidPermissions([])).rejects.toMatchObject({ code: -2 })
    expect(permissions.request).toHaveBeenCalledOnce()
  })
})

describe('judgePermission', () => {
  it('calls back once, whatever comes of it', async () => {
    // "memo" is a keyword, but its entry has no Android name, so it ends like an unknown word.
    const codes: Record<string, number> = { camera: 1, record: 0, location: -1, memo: -2, nonsense: -2 }
    for (const [keyword, code] of Object.entries(codes)) {
      const callback = vi.fn()
      expect(await judgePermission(keyword, callback)).toMatchObject({ code })
      expect(callback.mock.calls).toEqual([[expect.objectContaining({ code })]])
    }
  })

  it('gives its reason only before a question, and takes a no for an answer', async () => {
    const asked = modal(false)
    expect(await judgePermission('camera', null, '用于拍照')).toMatchObject({ code: 1 })
    expect(asked).not.toHaveBeenCalled()
    expect(await judgePermission('record', null, '用于语音发送')).toMatchObject({ code: 0 })
    expect(asked).toHaveBeenCalledWith(
      expect.objectContaining({ title: '申请麦克风权限', content: '用于语音发送' }),
    )
    // The one request is for the camera, which is made even though it's already granted. Declining
    // the reason for the microphone ends with code 0 before the system is asked.
    expect(permissions.request).toHaveBeenCalledOnce()
  })
})

it('reads states without asking', () => {
  expect(checkAndroidPermission(`${PREFIX}WRITE_EXTERNAL_STORAGE`)).toBe(true)
  expect(checkAndroidPermission(`${PREFIX}RECORD_AUDIO`)).toBe(false)
  expect(iosPermissionStatus('MICROPHONE')).toBe('notDetermined')
  // This group has no counterpart in the iOS table, so the phone's Bluetooth state doesn't matter.
  expect(iosPermissionStatus('NEARBY_DEVICES')).toBe('unsupported')
  expect(permissions.request).not.toHaveBeenCalled()
})

it('leads from a refusal to the settings, or says where else to look', async () => {
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  const open = vi.spyOn(permissions, 'openSettings').mockRejectedValue({ errMsg: '' })
  modal(false)
  await showPermissionDenied('STORAGE')
  expect(open).not.toHaveBeenCalled()
  const asked = modal(true)
  await showPermissionDenied('STORAGE')
  expect(asked).toHaveBeenCalledWith(
    expect.objectContaining({ title: '权限提示', content: '存储权限已被拒绝，请前往系统设置中开启' }),
  )
  // Only the confirmed dialog tries to open the settings. The rejection is caught and becomes this
  // one message.
  expect(toast).toHaveBeenCalledOnce()
})
