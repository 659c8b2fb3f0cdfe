import { device } from './device'
import { plugins } from './plugins'

/** Identifies another app: on Android by its package, on iPhones by its address, such as "dorrimel://". */
export interface Neighbour {
  android: string
  ios: string
}

const addressOf = ({ android, ios }: Neighbour) => (device.facts().osName === 'ios' ? ios : android)

/** Other apps on this phone. In a browser, none are found. */
export const neighbours = {
  async isInstalled(app: Neighbour): Promise<boolean> {
    return (await plugins.appLauncher()?.canOpenUrl({ url: addressOf(app) }))?.value ?? false
  },

  async open(app: Neighbour): Promise<void> {
    const outcome = await plugins.appLauncher()?.openUrl({ url: addressOf(app) })
    if (!outcome?.completed) throw { errMsg: 'openApp:fail not possible on this device' }
  },
}
