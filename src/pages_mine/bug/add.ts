import { SOFT_TYPES, SYSTEMS } from '@/common/clients'
import { deviceKindWords } from '@/config/device-kinds'
import { required } from '@/kit/forms/rules'
import { empty, toText, type Row } from '@/lib/utils'
import type { Loose } from '@/store'
import type { DevInfo } from '@/store/state'

type BugForm = Record<'os' | 'osversion' | 'softname' | 'softtype' | 'softversion' | 'note', string> & {
  id?: Loose
}

export const RULES = {
  os: required('操作系统不能为空'),
  softname: required('应用名不能为空'),
  softtype: required('应用类型不能为空'),
  softversion: required('应用版本不能为空'),
  note: required('反馈问题不能为空'),
}

/** The end of the name that the service uses for this kind of device. */
function deviceWord(from: string, platform: string): string {
  if (platform.startsWith('quickapp')) return '快应用'
  if (from === 'mp') return platform === 'mp-weixin' ? '微信小程序' : '其它小程序'
  return deviceKindWords[from] ?? ''
}

/** A new report, with the facts about the device filled in. */
export function newForm(info: DevInfo = {}, from = '', note = ''): BugForm {
  const word = deviceWord(from, toText(info.uniPlatform))
  const kind = empty(info) ? undefined : SOFT_TYPES.find(({ text }) => text.endsWith(word))
  return {
    os: SYSTEMS.find(({ text }) => text.toLowerCase() === info.osName)?.value ?? '',
    osversion: toText(info.osVersion),
    softname: toText(info.appName),
    softtype: kind?.value ?? '',
    softversion: toText(info.appVersion),
    note,
  }
}

/** Converts a report for the form. Fields that the form doesn't have, such as `id`, are kept. */
export function formOf(report: Row): BugForm {
  return {
    ...report,
    os: toText(report.os),
    osversion: toText(report.os_version),
    softname: toText(report.softname),
    softtype: toText(report.softtype),
    softversion: toText(report.soft_version),
    note: toText(report.note),
  }
}
