import { cpSync, readdirSync, rmSync } from 'node:fs'
import { edit, source, write } from './files.ts'
import { neighbours, type Shell } from './plan.ts'

const ANDROID_10 = 'android:maxSdkVersion="29"'

/**
 * The Android permissions of the app, with their attributes. Choosing pictures needs none, as the system's picker does
 * it.
 */
const PERMISSIONS = {
  ACCESS_NETWORK_STATE: '',
  CAMERA: '',
  RECORD_AUDIO: '',
  MODIFY_AUDIO_SETTINGS: '',
  ACCESS_COARSE_LOCATION: '',
  ACCESS_FINE_LOCATION: '',
  BLUETOOTH_SCAN: 'android:usesPermissionFlags="neverForLocation"',
  BLUETOOTH_CONNECT: '',
  POST_NOTIFICATIONS: '',
  READ_EXTERNAL_STORAGE: ANDROID_10,
  WRITE_EXTERNAL_STORAGE: ANDROID_10,
  // Removed: a plugin adds it, but the app sets no alarms, and stores ask what it is for.
  SCHEDULE_EXACT_ALARM: 'tools:node="remove"',
}

/**
 * Declared as optional. Otherwise stores conclude from the permissions that the hardware is required, and hide the app
 * from phones without it.
 */
const OPTIONAL_HARDWARE = [
  'camera',
  'camera.autofocus',
  'microphone',
  'location',
  'location.gps',
  'bluetooth',
]

const APPLICATION = `android:allowBackup="false"
        android:fullBackupContent="false"
        android:dataExtractionRules="@xml/no_backup"
        android:requestLegacyExternalStorage="true"`

/**
 * How push messages look that arrive while the app is closed. The icon of the app's own notifications is set in
 * capacitor.config.json, and src/runtime/push/notices.ts creates the channel.
 */
const NOTICES = `<meta-data
            android:name="com.google.firebase.messaging.default_notification_channel_id"
            android:value="notices" />

        <meta-data
            android:name="com.google.firebase.messaging.default_notification_icon"
            android:resource="@drawable/notice" />

        <meta-data
            android:name="com.google.firebase.messaging.default_notification_color"
            android:resource="@color/ic_launcher_background" />

        `

const filters = (scheme: string) => `
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="${scheme}" />
            </intent-filter>

            <intent-filter>
                <action android:name="android.intent.action.SEND" />
                <category android:name="android.intent.category.DEFAULT" />
                <data android:mimeType="*/*" />
            </intent-filter>

            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <data android:scheme="content" android:mimeType="*/*" />
            </intent-filter>
`

const declarations = () => [
  ...Object.entries(PERMISSIONS).map(
    ([name, more]) => `<uses-permission android:name="android.permission.${name}" ${more && `${more} `}/>`,
  ),
  ...OPTIONAL_HARDWARE.map(
    (name) => `<uses-feature android:name="android.hardware.${name}" android:required="false" />`,
  ),
  '<queries>',
  ...neighbours.map(({ android }) => `    <package android:name="${android}" />`),
  // The web view only offers the camera in a file field if the manifest says that the app may look for camera apps.
  '    <intent><action android:name="android.media.action.IMAGE_CAPTURE" /></intent>',
  '    <intent><action android:name="android.media.action.VIDEO_CAPTURE" /></intent>',
  '</queries>',
]

function setManifest(main: string, { scheme }: Shell): void {
  edit(`${main}/AndroidManifest.xml`, [
    ['<manifest ', '<manifest xmlns:tools="http://schemas.android.com/tools" '],
    ['android:allowBackup="true"', APPLICATION],
    ['android:launchMode="singleTask"', '$&\n            android:screenOrientation="portrait"'],
    [/\n *<\/activity>/, `${filters(scheme)}$&`],
    ['<provider', `${NOTICES}$&`],
    ['</manifest>', `    ${declarations().join('\n    ')}\n$&`],
  ])
}

/** Replaces Capacitor's logo by that of the edition, and sets the colours. */
function setResources(res: string, { name, colour }: Shell): void {
  for (const path of readdirSync(res, { recursive: true, encoding: 'utf8' })) {
    if (/^(drawable|mipmap).*\.(png|xml)$/.test(path)) rmSync(`${res}/${path}`)
  }
  cpSync('scripts/shell/android/res', res, { recursive: true })
  const icon = source(`icons/${name}-rounded.png`)
  write(`${res}/mipmap-xxxhdpi/ic_launcher.png`, icon)
  write(`${res}/drawable-xxhdpi/logo.png`, icon)
  edit(`${res}/values/styles.xml`, [
    // The app has no dark mode.
    ['AppCompat.DayNight', 'AppCompat.Light'],
    // From Android 12 on, the system draws the splash screen, which would be dark in dark mode.
    [
      /.*@drawable\/splash<.*/,
      `$&\n        <item name="windowSplashScreenBackground">@android:color/white</item>`,
    ],
  ])
  edit(`${res}/values/ic_launcher_background.xml`, [['#FFFFFF', colour]])
  edit(`${res}/../AndroidManifest.xml`, [['@mipmap/ic_launcher_round', '@mipmap/ic_launcher']])
}

export const android = {
  setUp(project: string, shell: Shell): void {
    const main = `${project}/app/src/main`
    setManifest(main, shell)
    setResources(`${main}/res`, shell)
    const activity = `package ${shell.appId};\n\n${source('android/MainActivity.java')}`
    write(`${main}/java/${shell.appId.replaceAll('.', '/')}/MainActivity.java`, activity)
  },

  setVersion(project: string, { version, build }: Shell): void {
    edit(`${project}/app/build.gradle`, [
      [/versionCode[ =]+\d+/, `versionCode = ${build}`],
      [/versionName[ =]+".*"/, `versionName = "${version}"`],
    ])
  },
}
