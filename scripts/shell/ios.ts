import { rmSync } from 'node:fs'
import { edit, source, write, writeJson } from './files.ts'
import { neighbours, type Shell } from './plan.ts'
import { plist, plistEntries, type Entries } from './plist.ts'

const LOCATION = '用于考勤打卡，以及在聊天中发送位置。'

const info = ({ appId, scheme }: Shell): Entries => ({
  NSCameraUsageDescription: '用于扫码，以及拍摄作业、打卡等需要的照片和视频。',
  NSMicrophoneUsageDescription: '用于录制语音消息、语音作业和视频的声音。',
  NSPhotoLibraryUsageDescription: '用于从相册选择要发送的照片和视频。',
  NSPhotoLibraryAddUsageDescription: '用于把照片和视频保存到相册。',
  NSLocationWhenInUseUsageDescription: LOCATION,
  // The app never asks for this, but the App Store requires the text because of the position plugin.
  NSLocationAlwaysAndWhenInUseUsageDescription: LOCATION,
  NSBluetoothAlwaysUsageDescription: '用于连接心率带等运动设备。',
  // So that a sports test goes on while the phone is locked.
  UIBackgroundModes: ['audio', 'bluetooth-central'],
  // The app only uses the system's encryption. Without this line, the App Store asks about it at each upload.
  ITSAppUsesNonExemptEncryption: false,
  CFBundleURLTypes: [{ CFBundleURLName: appId, CFBundleURLSchemes: [scheme] }],
  LSApplicationQueriesSchemes: neighbours.map((app) => app.scheme),
  CFBundleDocumentTypes: [
    {
      CFBundleTypeName: '文件',
      CFBundleTypeRole: 'Viewer',
      LSHandlerRank: 'Alternate',
      LSItemContentTypes: ['public.data', 'public.content'],
    },
  ],
  // Files opened with the app are then copied for it, so it may read them at any time.
  LSSupportsOpeningDocumentsInPlace: false,
})

/** The kinds of data that the app sends to the school's service, for the App Store's privacy label. */
const COLLECTED = [
  'Name',
  'PhoneNumber',
  'PhysicalAddress',
  'UserID',
  'DeviceID',
  'PreciseLocation',
  'EmailsOrTextMessages',
  'PhotosorVideos',
  'AudioData',
  'OtherUserContent',
  'Health',
  'Fitness',
  'PurchaseHistory',
  'CustomerSupport',
]

/**
 * Apple's codes for why the app reads these: the dates of its own files, and its own settings, for the number on its
 * icon.
 */
const REASONS = { FileTimestamp: 'C617.1', UserDefaults: 'CA92.1' }

const PRIVACY: Entries = {
  NSPrivacyTracking: false,
  NSPrivacyCollectedDataTypes: COLLECTED.map((kind) => ({
    NSPrivacyCollectedDataType: `NSPrivacyCollectedDataType${kind}`,
    NSPrivacyCollectedDataTypeLinked: true,
    NSPrivacyCollectedDataTypeTracking: false,
    NSPrivacyCollectedDataTypePurposes: ['NSPrivacyCollectedDataTypePurposeAppFunctionality'],
  })),
  NSPrivacyAccessedAPITypes: Object.entries(REASONS).map(([kind, reason]) => ({
    NSPrivacyAccessedAPIType: `NSPrivacyAccessedAPICategory${kind}`,
    NSPrivacyAccessedAPITypeReasons: [reason],
  })),
}

const DELEGATE = `
extension AppDelegate {
    /// The web view's storage contains the token of the signed-in person.
    func keepStorageOutOfBackups() {
        let library = FileManager.default.urls(for: .libraryDirectory, in: .userDomainMask)[0]
        var folder = library.appendingPathComponent("WebKit", isDirectory: true)
        var values = URLResourceValues()
        values.isExcludedFromBackup = true
        try? FileManager.default.createDirectory(at: folder, withIntermediateDirectories: true)
        try? folder.setResourceValues(values)
    }

    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken token: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: token)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
}
`

const SCENE = `
/// Web views don't follow the phone's text size by themselves.
class MainViewController: CAPBridgeViewController {
    /// Percent. With larger letters the screens break.
    private let largestText = 200.0

    override func capacitorDidLoad() {
        let size = min(Double(UIFontMetrics(forTextStyle: .body).scaledValue(for: 100)), largestText)
        let script = "document.documentElement.style.webkitTextSizeAdjust = '\\(Int(size))%'"
        webView?.configuration.userContentController.addUserScript(
            WKUserScript(source: script, injectionTime: .atDocumentStart, forMainFrameOnly: true)
        )
    }
}

extension SceneDelegate {
    /// Reports the tap that started the app: it came before the bridge listened to the notification center.
    func reportTap(_ response: UNNotificationResponse?) {
        let controller = window?.rootViewController as? CAPBridgeViewController
        // The view creates the bridge when it loads.
        controller?.loadViewIfNeeded()
        guard let response = response, let router = controller?.bridge?.notificationRouter else { return }
        router.userNotificationCenter(UNUserNotificationCenter.current(), didReceive: response) {}
    }
}
`

const projectFile = (project: string) => `${project}/App/App.xcodeproj/project.pbxproj`

/**
 * Adds the privacy file to the Xcode project, which only packs the files it lists. Their ids have 24 hexadecimal
 * digits.
 */
function listFiles(project: string): void {
  const name = 'PrivacyInfo.xcprivacy'
  const file = `70A7A9E00000000000000001 /* ${name} */`
  const resource = `70A7A9E00000000000000002 /* ${name} in Resources */`
  const reference = `{isa = PBXFileReference; lastKnownFileType = text.xml; path = ${name}; sourceTree = "<group>"; }`
  edit(projectFile(project), [
    ['/* End PBXBuildFile section */', `\t\t${resource} = {isa = PBXBuildFile; fileRef = ${file}; };\n$&`],
    ['/* End PBXFileReference section */', `\t\t${file} = ${reference};\n$&`],
    ['/* Assets.xcassets */,', `$&\n\t\t\t\t${file},`],
    ['/* Assets.xcassets in Resources */,', `$&\n\t\t\t\t${resource},`],
    [/INFOPLIST_FILE = .*/g, '$&\n\t\t\t\tCODE_SIGN_ENTITLEMENTS = App/App.entitlements;'],
  ])
}

function setPictures(app: string, { name }: Shell): void {
  const splash = `${app}/Assets.xcassets/Splash.imageset`
  write(`${app}/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png`, source(`icons/${name}.png`))
  rmSync(splash, { recursive: true })
  write(`${splash}/logo.png`, source(`icons/${name}-rounded.png`))
  writeJson(`${splash}/Contents.json`, {
    images: [{ idiom: 'universal', filename: 'logo.png', scale: '3x' }],
    info: { version: 1, author: 'xcode' },
  })
  edit(`${app}/Base.lproj/LaunchScreen.storyboard`, [
    ['contentMode="scaleAspectFill"', 'contentMode="center"'],
    ['systemColor="systemBackgroundColor"', 'white="1" alpha="1" colorSpace="calibratedWhite"'],
  ])
}

export const ios = {
  setUp(project: string, shell: Shell): void {
    const app = `${project}/App/App`
    edit(`${app}/Info.plist`, [
      // The texts of the system's pickers and menus are then Chinese, as the app is.
      ['<string>en</string>', '<string>zh-Hans</string>'],
      [/<\/dict>\s*<\/plist>/, `${plistEntries(info(shell))}\n$&`],
    ])
    edit(`${app}/AppDelegate.swift`, [
      [/didFinishLaunchingWithOptions .*\{/, '$&\n        keepStorageOutOfBackups()'],
      [/$/, DELEGATE],
    ])
    edit(`${app}/SceneDelegate.swift`, [
      ['import Capacitor\n', '$&import UserNotifications\nimport WebKit\n'],
      ['= CAPBridgeViewController()', '= MainViewController()'],
      [
        /SceneDelegateProxy.*willConnectTo.*/,
        '$&\n        reportTap(connectionOptions.notificationResponse)',
      ],
      [/$/, SCENE],
    ])
    write(`${app}/PrivacyInfo.xcprivacy`, plist(PRIVACY))
    // Xcode changes this to "production" when it signs the app for the store.
    write(`${app}/App.entitlements`, plist({ 'aps-environment': 'development' }))
    listFiles(project)
    setPictures(app, shell)
  },

  setVersion(project: string, { version, build }: Shell): void {
    edit(projectFile(project), [
      [/MARKETING_VERSION = .*;/g, `MARKETING_VERSION = ${version};`],
      [/CURRENT_PROJECT_VERSION = .*;/g, `CURRENT_PROJECT_VERSION = ${build};`],
    ])
  },
}
