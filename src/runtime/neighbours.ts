import { device } from './device'
import { plugins } from './plugins'

/** How a phone knows another app: Android by its package, an iPhone by its address ("dorrimel://"). */
export interface Neighbour {
  android: string
  ios: string
}

const addressOf = ({ android, ios }: Neighbour) => (device.facts().osName === 'ios' ? ios : android)

/** The other apps on this phone. A browser sees none of them. */
export const neighbours = {
  async isInstalled(app: Neighbour): Promise<boolean> {
    return (await plugins.appLauncher()?.canOpenUrl({ url: addressOf(app) }))?.value ?? false
  },

  async open(app: Neighbour): Promise<void> {
    const outcome = await plugins.appLauncher()?.openUrl({ url: addressOf(app) })
    if (!outcome?.completed) throw { errMsg: 'openApp:fail not possible on this device' }
  },
}
