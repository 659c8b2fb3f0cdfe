import { appId } from '../../capacitor.config.json'

// A deployment's settings come from .env. Without any, the app uses the host from which it was loaded.
const env = import.meta.env

/** Removes slashes at the end of an address, since paths are appended to it. */
const bare = (address: string) => address.replace(/\/+$/, '')

const baseUrl = bare(env.VITE_SERVICE_URL || location.origin)
const apiUrl = bare(env.VITE_API_URL || `${baseUrl}/api`)

export const $base = {
  baseUrl,
  apiUrl,
  /** The names of fields in replies. */
  apistatus: 'status',
  apimsg: 'msg',
  socketUrl: env.VITE_SOCKET_URL || `${baseUrl.replace(/^http/, 'ws')}/socket`,
  /** The host for ".mp4" files of the short videos, and the object store behind "/obs". */
  cdnUrl: bare(env.VITE_CDN_URL || baseUrl),
  obsUrl: bare(env.VITE_OBS_URL || `${baseUrl}/obs`),
  /** A host, or "folder#host" rules joined by "|". */
  cdns: env.VITE_CDN_HOSTS || '',
  appunit: 'school',
  mini: 'school',
  /** The address for checking the connection. It is requested even while the app counts as offline. */
  apiservice: env.VITE_PROBE_URL || `${baseUrl}/api/Base/index`,
  apitest: '',
  bureauAdd: 0,
  /** 1 for development, 2 for internal, 3 for public, 4 for VIP. */
  softtype: Number(env.VITE_EDITION_LEVEL || 3),
  softupdateurl: '/Base/getSoftUpdate',
  softupdatetype: 'solicit',
  /** The package's id, and the id in the App Store. */
  softpackage: env.VITE_PACKAGE || `${appId},`,
  /** The edition: "Torvane" for staff, pupils and the bureau, "Pellaby" for staff alone, "Dorrimel" for parents. */
  softname: env.VITE_SOFTNAME || 'Torvane',
  /** The ids of each edition at the market service and in the App Store. */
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
  /** The pages that accept files shared from other apps, by the beginning of their route. */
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
  /** The member code of the account used by app-store reviewers, who see neither the lessons nor the contacts tab. */
  testnick: env.VITE_TEST_ACCOUNT || '',
  /** The school's id, if the app is built for a single school; 0 for all schools. */
  mainid: Number(env.VITE_SCHOOL_ID || 0),
  login: '/pages/login/login',
  checkToken: true,
  token: 'vuex_user.token',
  /** The only routes that can be opened without signing in, compared completely, but without their query. */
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
    '/pages_mine/password',
    '/pages_mine/register',
    '/pages_teach/classes/stureg',
    '/pages_tool/sendfile',
    '/pages_work/visitor/appoint',
    '/gallery',
  ],
  /** The beginning of the text in a Bluetooth device's QR code. */
  deviceCodeUrl: env.VITE_DEVICE_CODE_URL || `${baseUrl}/appDownload`,
  errorImg: '/static/images/logo.png',
  loadingImg: '',
  third: '_downloads/third',
  download: '_downloads/download',
}

/** Identifies requests of this app to the service. */
export const clientMark = env.VITE_CLIENT_MARK || 'app'
