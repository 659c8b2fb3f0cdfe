import { SOFT_TYPES, SYSTEMS } from '@/common/clients'
import { empty, toText } from '@/lib/utils'
import { state, type DevInfo, type Open } from '@/store'

const DEVICE_WORDS: Record<string, string | undefined> = {
  h5: '网页端',
  web: '网页端',
  pc: '电脑端',
  phone: '手机端',
  pad: '平板端',
  tv: '电视端',
  mp: '其它小程序',
}

function getDeviceType(from: string, { uniPlatform }: DevInfo): string {
  if (toText(uniPlatform).startsWith('quickapp')) return '快应用'
  return from === 'mp' && uniPlatform === 'mp-weixin' ? '微信小程序' : (DEVICE_WORDS[from] ?? '')
}

/** The problem report that the app sends automatically if the service can't convert a document. */
export function faultReport(message: string | undefined, url: string): Open {
  const { devInfo, from } = state.vuex_device
  const report = {
    note: `${message ?? ''}|${url}`,
    sender: state.vuex_user.userInfo?.uniquecode,
    systeminfo: devInfo,
    sysable: 1,
  }
  if (empty(devInfo)) return report
  const os = SYSTEMS.findIndex(({ text }) => text.toLowerCase() === devInfo.osName)
  const word = getDeviceType(from, devInfo)
  return {
    ...report,
    ...(os >= 0 && { os: String(os) }),
    softname: devInfo.appName,
    os_version: devInfo.osVersion,
    soft_version: devInfo.appVersion,
    softtype: String(SOFT_TYPES.findIndex(({ text }) => text.endsWith(word))),
  }
}
