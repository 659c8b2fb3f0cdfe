import { cpSync, readdirSync, rmSync } from 'node:fs'
import { edit, source, write } from './files.ts'
import { neighbours, type Shell } from './plan.ts'

const ANDROID_10 = 'android:maxSdkVersion="29"'

/** With their further attributes. Pictures come through the system's picker, which needs no permission. */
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
  // A plugin brings it along; the app sets no alarms, and stores ask what it is for.
  SCHEDULE_EXACT_ALARM: 'tools:node="remove"',
}

/** A store would read the permissions as a need for these, and hide the app from phones without them. */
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
 * For push messages that come while the app is closed. The icon of the app's own notifications is set in
 * capacitor.config.json; src/runtime/push.ts makes the channel.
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
  // The web view opens the camera for a file field only when it sees an app for it.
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

/** Capacitor's own logo gives way to the edition's. */
function setResources(res: string, { name, colour }: Shell): void {
  for (const path of readdirSync(res, { recursive: true, encoding: 'utf8' })) {
    if (/^(drawable|mipmap).*\.(png|xml)$/.test(path)) rmSync(`${res}/${path}`)
  }
  cpSync('scripts/shell/android/res', res, { recursive: true })
  const icon = source(`icons/${name}-rounded.png`)
  write(`${res}/mipmap-xxxhdpi/ic_launcher.png`, icon)
  write(`${res}/drawable-xxhdpi/logo.png`, icon)
  edit(`${res}/values/styles.xml`, [
    // The app has no dark colours.
    ['AppCompat.DayNight', 'AppCompat.Light'],
    // From Android 12 on, the system draws the start itself: dark on a dark phone, unless it is told the ground.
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
