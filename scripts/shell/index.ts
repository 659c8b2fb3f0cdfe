import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import config from '../../capacitor.config.json'
import { dependencies } from '../../package.json'
import { android } from './android.ts'
import { writeJson } from './files.ts'
import { ios } from './ios.ts'
import type { Shell } from './plan.ts'

export { planShell } from './plan.ts'

const CLI_NODE = 22
const PUSH = '@capacitor/push-notifications'
const SHORTCUTS = '@capawesome/capacitor-app-shortcuts'
const GOOGLE_KEYS = 'android/app/google-services.json'

/** Runs Capacitor's command line. If this Node is too old for it, npm fetches a newer one for it. */
function runCapacitor(folder: string, args: string[]): void {
  const cli = resolve('node_modules/@capacitor/cli/bin/capacitor')
  const npm = process.env.npm_execpath ?? ''
  const isOld = parseInt(process.versions.node) < CLI_NODE
  if (isOld && !npm) throw new Error('Start this with: npm run shell')
  const lent = isOld ? [npm, 'exec', '--yes', `--package=node@${CLI_NODE}`, '--', 'node'] : []
  const { status } = spawnSync(process.execPath, [...lent, cli, ...args], { cwd: folder, stdio: 'inherit' })
  if (status !== 0) throw new Error(`"cap ${args.join(' ')}" failed: see above.`)
}

/**
 * Writes the `package.json` and the Capacitor settings of the native app. Capacitor takes the plugins from its
 * dependencies.
 */
function describeApp({ platform, folder, name, appId, version }: Shell): void {
  // Without Google's key file, the push plugin would crash an Android app when it registers.
  const leftOut = platform === 'ios' ? SHORTCUTS : existsSync(`${folder}/${GOOGLE_KEYS}`) ? '' : PUSH
  const packages = Object.entries(dependencies).filter(([id]) => id !== leftOut)
  writeJson(`${folder}/package.json`, {
    name: name.toLowerCase(),
    version,
    private: true,
    dependencies: Object.fromEntries(packages),
  })
  writeJson(`${folder}/capacitor.config.json`, { ...config, appId, appName: name, webDir: 'www' })
}

function mustKeepPackage({ folder, appId }: Shell): void {
  const file = `${folder}/capacitor.config.json`
  const before = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).appId : appId
  if (before !== appId) throw new Error(`${folder} was made for ${before}: move it away to make ${appId}.`)
}

/**
 * Creates the native project around the built app in `www`, and returns what to do next. An existing project keeps the
 * school's own settings, such as signing, and gets the new app, plugins and version.
 */
export function makeProject(shell: Shell, capacitor = runCapacitor): string {
  const { folder, platform } = shell
  const project = `${folder}/${platform}`
  const { setUp, setVersion } = { android, ios }[platform]
  mustKeepPackage(shell)
  describeApp(shell)
  if (existsSync(project)) capacitor(folder, ['sync', platform])
  else {
    try {
      capacitor(folder, ['add', platform])
      setUp(project, shell)
    } catch (error) {
      // Otherwise the next run would take the half-finished project for a complete one.
      rmSync(project, { recursive: true, force: true })
      throw error
    }
  }
  setVersion(project, shell)
  if (platform === 'ios') return `Open ${project}/App/App.xcodeproj in Xcode.`
  const push = `\nFor push messages, add ${folder}/${GOOGLE_KEYS} and run this again.`
  return `Open ${project} in Android Studio.${existsSync(`${folder}/${GOOGLE_KEYS}`) ? '' : push}`
}
