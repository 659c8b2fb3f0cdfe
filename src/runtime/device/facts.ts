/** What the user agent tells about the device. The native shell provides more exact values. */
export interface UserAgentFacts {
  osName: 'android' | 'ios' | 'macos' | 'windows' | 'linux' | ''
  osVersion: string
  deviceBrand: string
  deviceModel: string
  deviceType: 'phone' | 'pad' | 'pc'
}

function androidFacts(ua: string): UserAgentFacts {
  const [, osVersion = '', rest = ''] = /Android ([\d.]+)?;?([^)]*)/.exec(ua) ?? []
  const model = rest.replace(/; wv$/, '').split(' Build/')[0].trim()
  return {
    osName: 'android',
    osVersion,
    deviceBrand: '',
    // Newer browsers hide the model and send "K" instead.
    deviceModel: model === 'K' ? '' : model,
    deviceType: /Mobile/.test(ua) ? 'phone' : 'pad',
  }
}

function appleFacts(ua: string, touch: boolean): UserAgentFacts {
  // iPads identify as a Macintosh, to get desktop pages. Real ones have no touch screen.
  const deviceModel = /iPhone|iPad|iPod/.exec(ua)?.[0] ?? (touch ? 'iPad' : 'Macintosh')
  const desktop = deviceModel === 'Macintosh'
  const version =
    / OS ([\d_]+) like/.exec(ua) ?? (desktop ? /Mac OS X ([\d_]+)/ : /Version\/([\d.]+)/).exec(ua)
  return {
    osName: desktop ? 'macos' : 'ios',
    osVersion: version?.[1].replaceAll('_', '.') ?? '',
    deviceBrand: 'apple',
    deviceModel,
    deviceType: desktop ? 'pc' : deviceModel === 'iPad' ? 'pad' : 'phone',
  }
}

export function readUserAgent(ua: string, touchPoints = 0): UserAgentFacts {
  if (/Android/.test(ua)) return androidFacts(ua)
  if (/iPhone|iPad|iPod|Macintosh/.test(ua)) return appleFacts(ua, touchPoints > 1)
  const windows = /Windows NT ([\d.]+)/.exec(ua)
  return {
    osName: windows ? 'windows' : /Linux|CrOS/.test(ua) ? 'linux' : '',
    osVersion: windows?.[1] ?? '',
    deviceBrand: '',
    deviceModel: '',
    deviceType: 'pc',
  }
}
