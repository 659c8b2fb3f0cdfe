import { appId } from '../../capacitor.config.json'

// Settings of a deployment come from .env; without any, the app talks to the host it was loaded from.
const env = import.meta.env

/** Paths are appended to these addresses, which people copy with the slash at their end. */
const bare = (address: string) => address.replace(/\/+$/, '')

const baseUrl = bare(env.VITE_SERVICE_URL || location.origin)
const apiUrl = bare(env.VITE_API_URL || `${baseUrl}/api`)

export const $base = {
  baseUrl,
  apiUrl,
  /** Names of the reply fields. */
  apistatus: 'status',
  apimsg: 'msg',
  socketUrl: env.VITE_SOCKET_URL || `${baseUrl.replace(/^http/, 'ws')}/socket`,
  /** Where ".mp4" files of the short videos come from, and the object store behind "/obs". */
  cdnUrl: bare(env.VITE_CDN_URL || baseUrl),
  obsUrl: bare(env.VITE_OBS_URL || `${baseUrl}/obs`),
  /** A host, or "folder#host" rules joined by "|". */
  cdns: env.VITE_CDN_HOSTS || '',
  appunit: 'school',
  mini: 'school',
  /** The connectivity probe; it goes out even while the app counts as offline. */
  apiservice: env.VITE_PROBE_URL || `${baseUrl}/api/Base/index`,
  apitest: '',
  bureauAdd: 0,
  /** 1 development, 2 internal, 3 public, 4 VIP. */
  softtype: Number(env.VITE_EDITION_LEVEL || 3),
  softupdateurl: '/Base/getSoftUpdate',
  softupdatetype: 'solicit',
  /** Package id and app-store id. */
  softpackage: env.VITE_PACKAGE || `${appId},`,
  /** The edition: "Torvane" for everybody, "Pellaby" for staff, "Dorrimel" for parents. */
  softname: env.VITE_SOFTNAME || 'Torvane',
  /** Each edition's id at the market service and in the App Store. */
  editionIds: {
    Torvane: env.VITE_TORVANE_IDS || 'Torvane,',
    Pellaby: env.VITE_PELLABY_IDS || 'Pellaby,',
    Dorrimel: env.VITE_DORRIMEL_IDS || 'Dorrimel,',
  },
  softmarket: '',
  softfield: 'data',
  softalias: '',
  softaliasios: '',
  appUpdateColor: 'f00',
  appUpdateIcon: '',
  /** Where incoming shares are accepted, as route prefixes. */
  shares: [
    '/pages/contact/index',
    '/pages_index/message/location',
    '/pages_index/message/chat',
    '/pages_index/smartCampus/detail',
    '/pages_index/homework/submit',
    '/pages_teach/classes/import',
    '/pages_teach/task/publish',
    '/pages_teach/task/taskdetail',
    '/pages_teach/classnotice/add',
    '/pages_teach/prepare/add',
    '/pages_teach/today/add',
    '/pages_tool/sendfile',
  ],
  pushretry: 5,
  pushretryTime: 1000,
  /** Member code of the account that app-store reviewers use: it sees no lesson and no contact tab. */
  testnick: env.VITE_TEST_ACCOUNT || '',
  /** Id of the school in a build for one school; 0 serves any. */
  mainid: Number(env.VITE_SCHOOL_ID || 0),
  login: '/pages/login/login',
  checkToken: true,
  token: 'vuex_user.token',
  /** Routes that open without a token; compared whole, without their query. */
  notoken: [
    '/pages/login/login',
    '/pages/index/index',
    '/pages/message/message',
    '/pages/workbench/workbench',
    '/pages/contact/index',
    '/pages/mine/mine',
    '/pages_mine/agreement',
    '/pages_work/visitor/index',
    '/pages_work/visitor/add',
    '/pages_index/smartCampus/smartCampus',
    '/pages_index/smartCampus/detail',
    '/pages_index/classroom/index',
    '/pages_index/homework/homework',
    '/pages_index/leave/index',
    '/pages_index/leave/leave',
  ],
  /** What the text of a Bluetooth device's QR code begins with. */
  deviceCodeUrl: env.VITE_DEVICE_CODE_URL || `${baseUrl}/appDownload`,
  errorImg: '/static/images/logo.png',
  loadingImg: '',
  third: '_downloads/third',
  download: '_downloads/download',
}

/** The word by which the service knows requests of this client. */
export const clientMark = env.VITE_CLIENT_MARK || 'app'
