/*
 * Checks planShell alone, then has makeProject build an Android and an iOS project with the
 * installed Capacitor, and reads the results back. makeProject takes the command runner as an
 * argument, so one test can pass a fake that writes a wrong template. Each of these tests uses
 * another edition and so another folder under root, because a project already there would be
 * synced, not created. The last test just matches the text of the Java source.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { afterAll, describe, expect, test } from 'vitest'
import { version } from '../../package.json'
import { source, write } from './files.ts'
import { makeProject, planShell } from './index.ts'

const SERVICE = { VITE_SERVICE_URL: 'https://school.example.org' }
const cli = createRequire(import.meta.url).resolve('@capacitor/cli')
/** Loads the packages with which Capacitor itself reads these files. */
const load = createRequire(cli)

// Within the repository, as Capacitor looks for the plugins in the folders above.
mkdirSync('shells', { recursive: true })
const root = mkdtempSync('shells/test-')
afterAll(() => rmSync(root, { recursive: true }))

/** Runs the real Capacitor command line, but skips its check for Node 22, so that the tests download nothing. */
function capacitor(folder: string, args: string[]) {
  // With -e, Node puts no script path into process.argv, so 'cap' goes in at index 1 and the
  // arguments start at index 2, as in a normal start.
  const program = `process.argv.splice(1, 0, 'cap'); require(${JSON.stringify(cli)}).run()`
  // A failing exit code throws here, as in runCapacitor; makeProject counts on that to remove a
  // half-made project.
  execFileSync(process.execPath, ['-e', program, ...args], { cwd: folder, env: { ...process.env, CI: '1' } })
}

/**
 * Replaces the planned folder, such as shells/Dorrimel, so that a real project there is left
 * alone. The page must exist before Capacitor runs, which copies www into the project.
 */
function shellOf(platform: string, edition: string) {
  const shell = { ...planShell([platform, edition], SERVICE), folder: `${root}/${edition}` }
  write(`${shell.folder}/www/index.html`, 'the app')
  return shell
}

const read = (path: string) => readFileSync(path, 'utf8')

describe('planning a shell', () => {
  // planShell checks platform and edition first, then the address, then the package id, so a row
  // must pass the checks before the one it is about. In the last row, my-app fails for its hyphen
  // and for lacking a dot.
  test.each([
    [['android'], {}, 'VITE_SERVICE_URL'],
    [['android'], { VITE_SERVICE_URL: 'http://school.example.org' }, 'https://'],
    [['windows'], SERVICE, 'Usage'],
    [['ios', '../x'], SERVICE, 'Usage'],
    [['ios'], { ...SERVICE, VITE_PACKAGE: 'my-app,1' }, 'no package id'],
  ])('%j with %j is refused', (args, env, reason) => {
    expect(() => planShell(args, env)).toThrow(reason)
  })

  test('the app is built for the edition and the package that it ships in', () => {
    // The edition given as an argument wins over VITE_SOFTNAME. Without VITE_PACKAGE, the store id
    // is the second part of VITE_DORRIMEL_IDS: market,42 gives 42.
    const env = { ...SERVICE, VITE_SOFTNAME: 'Pellaby', VITE_DORRIMEL_IDS: 'market,42' }
    expect(planShell(['ios', 'Dorrimel'], env).settings).toEqual({
      VITE_SOFTNAME: 'Dorrimel',
      VITE_PACKAGE: 'cn.vellmortech.dorrimel,42',
    })
    expect(planShell(['ios'], { ...env, VITE_PACKAGE: 'org.example.app,7' })).toMatchObject({
      name: 'Pellaby',
      appId: 'org.example.app',
      settings: { VITE_PACKAGE: 'org.example.app,7' },
    })
  })

  test('a project that failed half way is not left for a whole one', () => {
    const shell = shellOf('ios', 'Torvane')
    // Plays the part of Capacitor: this Info.plist lacks the language text that setUp looks for
    // first, so edit throws when the folder already exists.
    const newer = () => write(`${shell.folder}/ios/App/App/Info.plist`, 'another template')
    expect(() => makeProject(shell, newer)).toThrow('Info.plist lacks')
    expect(existsSync(`${shell.folder}/ios`)).toBe(false)
  })
})

describe('what Capacitor and the script make', { timeout: 120_000 }, () => {
  test('an Android project, which keeps the school’s changes when it is made again', async () => {
    const shell = shellOf('android', 'Dorrimel')
    makeProject(shell, capacitor)
    const app = `${shell.folder}/android/app`
    const main = `${app}/src/main`
    const text = read(`${main}/AndroidManifest.xml`)
    // Cutting the prefix and merging the attributes gives plain keys such as name. The lookbehind
    // spares values, which follow a quote. With explicitArray off, a single child is not wrapped
    // in an array.
    const { manifest } = await load('xml2js').parseStringPromise(text.replace(/(?<=\s)android:/g, ''), {
      mergeAttrs: true,
      explicitArray: false,
    })
    // INTERNET isn't in the list of android.ts: it comes with Capacitor's template and must
    // survive the edits. An entry with an unexpected extra attribute wouldn't match.
    expect(manifest['uses-permission']).toEqual(
      expect.arrayContaining([
        ...['INTERNET', 'CAMERA', 'RECORD_AUDIO', 'ACCESS_FINE_LOCATION', 'POST_NOTIFICATIONS'].map(
          (name) => ({
            name: `android.permission.${name}`,
          }),
        ),
        { name: 'android.permission.BLUETOOTH_SCAN', usesPermissionFlags: 'neverForLocation' },
        { name: 'android.permission.WRITE_EXTERNAL_STORAGE', maxSdkVersion: '29' },
      ]),
    )
    expect(manifest.queries.package).toContainEqual({ name: 'cn.vellmortech.pellaby' })
    expect(manifest.application.allowBackup).toBe('false')
    // An array in toMatchObject must agree in length and order: the template's launcher filter
    // first, then the three of android.ts, put before the closing activity tag.
    expect(manifest.application.activity['intent-filter']).toMatchObject([
      { action: { name: 'android.intent.action.MAIN' } },
      { data: { scheme: 'dorrimel' } },
      { action: { name: 'android.intent.action.SEND' }, data: { mimeType: '*/*' } },
      { action: { name: 'android.intent.action.VIEW' }, data: { scheme: 'content' } },
    ])
    expect(read(`${main}/res/xml/file_paths.xml`)).toMatch(/<files-path .*path="doc\/"/)
    expect(read(`${main}/res/values/strings.xml`)).toContain('"app_name">Dorrimel<')
    expect(readFileSync(`${main}/res/drawable-xxhdpi/logo.png`)).toEqual(source('icons/Dorrimel-rounded.png'))
    expect(existsSync(`${main}/res/drawable/splash.png`)).toBe(false)
    expect(read(`${main}/java/cn/vellmortech/dorrimel/MainActivity.java`)).toMatch(
      /^package cn\.vellmortech\.dorrimel;.*onNewIntent/s,
    )
    const notice = {
      name: 'com.google.firebase.messaging.default_notification_icon',
      resource: '@drawable/notice',
    }
    expect(manifest.application['meta-data']).toContainEqual(notice)
    expect(existsSync(`${main}/res/drawable/notice.xml`)).toBe(true)
    const channel = {
      name: 'com.google.firebase.messaging.default_notification_channel_id',
      value: 'notices',
    }
    expect(manifest.application['meta-data']).toContainEqual(channel)
    // The channel id is written out both in android.ts and in notices.ts; this keeps the two
    // equal.
    expect(read('src/runtime/push/notices.ts')).toContain(`id: '${channel.value}'`)
    expect(
      JSON.parse(read(`${main}/assets/capacitor.config.json`)).plugins.LocalNotifications.smallIcon,
    ).toBe('notice')
    // Parsed without options, unlike the manifest: attributes are under $, text is under _, and
    // children are arrays.
    const styles = await load('xml2js').parseStringPromise(read(`${main}/res/values/styles.xml`))
    const theme = (name: string) =>
      styles.resources.style.find(({ $ }: { $: { name: string } }) => $.name === `AppTheme.${name}`)
    expect(theme('NoActionBar').$.parent).toBe('Theme.AppCompat.Light.NoActionBar')
    const ground = { $: { name: 'windowSplashScreenBackground' }, _: '@android:color/white' }
    expect(theme('NoActionBarLaunch').item).toContainEqual(ground)
    const gradle = read(`${app}/build.gradle`)
    expect(gradle).toMatch(/applicationId[ =]+"cn.vellmortech.dorrimel"/)
    expect(gradle).toContain(`versionName = "${version}"`)
    const plugins = () => read(`${main}/assets/capacitor.plugins.json`)
    expect(plugins()).toMatch(/AppLauncherPlugin.*AppShortcutsPlugin/s)
    expect(plugins()).not.toContain('PushNotifications')

    // What a school may do between two runs. As the project now exists, makeProject calls sync and
    // setVersion but not setUp, and the key file brings the push plugin in.
    write(`${app}/build.gradle`, `${gradle}// signing`)
    write(`${app}/google-services.json`, '{}')
    write(`${shell.folder}/www/index.html`, 'the next app')
    makeProject({ ...shell, version: '9.0.0', build: 90000 }, capacitor)
    expect(read(`${app}/build.gradle`)).toMatch(/versionCode = 90000\s+versionName = "9.0.0".*\/\/ signing/s)
    expect(read(`${main}/assets/public/index.html`)).toBe('the next app')
    // setUp can't be repeated: it looks for allowBackup="true", which the first run replaced. So
    // the manifest must stay the same to the letter.
    expect(read(`${main}/AndroidManifest.xml`)).toBe(text)
    expect(plugins()).toContain('PushNotifications')
    // The id is compared with the one in capacitor.config.json before describeApp overwrites that
    // file, so a refusal leaves the project as it was.
    expect(() => makeProject({ ...shell, appId: 'org.example.app' }, capacitor)).toThrow('was made for')
  })

  test('an iOS project', () => {
    const shell = shellOf('ios', 'Pellaby')
    makeProject(shell, capacitor)
    const app = `${shell.folder}/ios/App/App`
    const plistOf = (name: string) => load('plist').parse(read(`${app}/${name}`))
    const info = plistOf('Info.plist')
    for (const use of ['Camera', 'Microphone', 'PhotoLibraryAdd', 'LocationWhenInUse', 'BluetoothAlways'])
      expect(info[`NS${use}UsageDescription`], use).toBeTruthy()
    expect(info).toMatchObject({
      CFBundleDisplayName: 'Pellaby',
      UIBackgroundModes: ['audio', 'bluetooth-central'],
      CFBundleURLTypes: [{ CFBundleURLSchemes: ['pellaby'] }],
      LSApplicationQueriesSchemes: ['vellmortech', 'pellaby', 'dorrimel', 'weixin'],
      LSSupportsOpeningDocumentsInPlace: false,
      ITSAppUsesNonExemptEncryption: false,
    })
    const privacy = plistOf('PrivacyInfo.xcprivacy')
    expect(privacy.NSPrivacyAccessedAPITypes).toHaveLength(2)
    expect(JSON.stringify(privacy.NSPrivacyCollectedDataTypes)).toContain('TypePhysicalAddress"')
    expect(read(`${app}/AppDelegate.swift`)).toMatch(/keepStorageOutOfBackups\(\)\n.*func keepStorage/s)
    // The tap is only reported after the window exists, as it needs the bridge in it.
    expect(read(`${app}/SceneDelegate.swift`)).toMatch(
      /^import UserNotifications$.*rootViewController = MainViewController\(\)$.*makeKeyAndVisible\(\).*reportTap\(connectionOptions\.notificationResponse\)\n {4}\}.*func reportTap/ms,
    )

    const project = load('xcode').project(`${app}.xcodeproj/project.pbxproj`).parseSync()
    // Follows the ids from the build phase through the build file to the file reference. If
    // listFiles left out one of these entries, the path wouldn't be found.
    const packed = project.pbxResourcesBuildPhaseObj().files.map(({ value }: { value: string }) => {
      const { fileRef } = project.pbxBuildFileSection()[value]
      return project.pbxFileReferenceSection()[fileRef]?.path
    })
    expect(packed).toContain('PrivacyInfo.xcprivacy')
    const settings = ['PRODUCT_BUNDLE_IDENTIFIER', 'MARKETING_VERSION', 'CODE_SIGN_ENTITLEMENTS']
    expect(settings.map((name) => project.getBuildProperty(name, 'Release'))).toEqual([
      'cn.vellmortech.pellaby',
      version,
      'App/App.entitlements',
    ])
  })
})

test('the Android activity takes each intent once, caps the letters and removes taken photos', () => {
  const activity = source('android/MainActivity.java').toString()
  // Cut down to the part before load, so that a match further down doesn't count. The order
  // matters below: the intent is replaced before super.onCreate, and photos are removed after it.
  const onCreate = activity.slice(activity.indexOf('void onCreate'), activity.indexOf('void load'))
  expect(onCreate).toMatch(
    /repeated = state != null \|\|.*LAUNCHED_FROM_HISTORY.*if \(shared \|\| repeated\) setIntent\(.*super\.onCreate\(state\).*removeTakenPhotos\(\)/s,
  )
  expect(activity).toMatch(
    /super\.load\(\).*setTextZoom\(Math\.min\(settings\.getTextZoom\(\), LARGEST_TEXT\)\)/s,
  )
})
