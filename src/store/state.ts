/** An object with further fields, which depend on the school's service. */
export interface Open {
  [field: string]: unknown
}

/** An id, flag or counter. The service sends these as numbers or as texts. */
export type Loose = string | number

export interface UserInfo extends Open {
  /** The member code: "usr", "stu" or "par", followed by digits. */
  uniquecode?: string
  mem_id?: Loose
  name?: string
  nick?: string
  avatar?: string
  mobile?: string
  guest?: Loose
  school_id?: Loose
  schoolcode?: string
  level?: Loose
  /** Ids as a comma list. */
  role_id?: string
  depart_id?: string
  grade_ids?: string
  subject_ids?: string
}

export interface School extends Open {
  id?: Loose
  logo?: string
  background?: string[]
}

export interface User extends Open {
  ver?: string
  notice?: number
  help?: Record<string, unknown>
  port?: string
  role?: string
  flag?: string
  errMsg?: string
  username?: string
  pwd?: string
  openid?: string
  appleid?: string
  token?: string | null
  /** The token that has expired, so that the member has to sign in again. */
  expired?: string
  nodes?: Open[]
  duty?: Open[]
  /** The people who receive copies of leaves. */
  sender?: Open[]
  config?: Open
  /** The member code to which `config` belongs, as settings are kept after signing out. */
  configcode?: string
  /** Settings that weren't sent to the service yet, see `keptConfig`. */
  configdue?: Open
  unitconfig?: Open
  totalconfig?: Open | string
  userInfo?: UserInfo
  school?: School
  leave?: unknown
  child?: Open[]
  regs?: Open[]
  depart?: Open[]
  classArr?: Open[]
  datatype?: Open[]
  dictionary?: Open[]
  download?: string
  pushid?: string
  clientid?: string
  uniqueid?: string
  grade?: Open[]
  subject?: Open[]
  version?: Open[]
  tabshow?: number
  /** The tiles of the home page and the height of the bar above them, for `index.html` to show before the app runs. */
  launch?: { bar: number; tiles: { text: string; image: string; route: string }[] } | null
  agree?: number
  clockable?: boolean
  clockmessage?: Open
  clockSearchList?: unknown[]
}

export interface Setting {
  /** 1 if the screen can be rotated. */
  widemode: number
  wideauto: number
  vibrate: number
  ringtone: number
}

/** Facts about the device, sent with every request. */
export interface DevInfo extends Open {
  appId?: string
  osName?: string
  osVersion?: string
  deviceBrand?: string
  deviceModel?: string
  deviceType?: string
  deviceId?: string
  appVersion?: string
  appWgtVersion?: string
}

export interface DeviceState extends Open {
  marketing: number
  ioslogin: number
  dirList: unknown[]
  desktop: string
  launch: Open
  devInfo: DevInfo
  /** 1 connected, 0 disconnected, -1 failed. */
  socket: number
  /** The id of the socket connection, assigned by the service. */
  clientid: string
  from: string
  update: Open
  push: Open
  permission: Record<string, string>
  /** The connections of this account on other devices, by kind of device. */
  login: Record<string, string>
  httpconfig: Open
  /** 0 no network, 1 the service can't be reached, 2 online. */
  netStatus: number
  errMsg: string
  route: string
  lastroute?: string
  startup: number
  downRefresh: number
  sendList: Open
  annexlist: Open
  canvasOpt: Open
  openid: string
  workbenchup: number
  starttime?: number
  networkType?: string
}

export interface ChatIdentity extends Open {
  id?: string
  username?: string
  avatar?: string
}

export interface ChatState {
  mine: ChatIdentity
  to?: ChatIdentity & { type?: string }
  /** Options that members have switched off, as comma lists of "member code|0"; "1" if nobody has. */
  local: Record<string, string>
}

/** A person's role in a class or chat group. */
export interface Membership extends Open {
  class_id?: Loose
  group_id?: Loose
  /** The code of the class or group. */
  fromid?: string
  /** In a class: 5 for head teachers, 7 for teachers, 9 for students. */
  role?: Loose
  /** The subject that they teach. */
  note?: string
  /** The role in a group. */
  level?: Loose
}

export interface ContactMember extends Open {
  id?: Loose
  memid?: Loose
  fromid?: string
  uniquecode?: string
  username?: string
  avatar?: string
  mobile?: string
  gender?: Loose
  school_id?: Loose
  depart_id?: string
  role_id?: string
  role_name?: string
  duty?: number
  dutyheader?: number
  firstparent?: Loose
  secondparent?: Loose
  first_relation?: string
  second_relation?: string
  /** Only in the contact book. */
  classes?: Membership[]
  groupes?: Membership[]
  /** Only in a group's list: 1 for its head, and a student's guardians if staff can see them. */
  header?: number
  firstinfo?: ContactMember
  secondinfo?: ContactMember
}

export interface ContactGroup extends Open {
  id?: Loose
  fromid?: string
  username?: string
  avatar?: string
  /** 0 friends, 1 custom group, 2 class, 3 department, 4 duty, 5 school. */
  grouptype?: number
  headercode?: string
  header?: Loose
  mastercode?: string
  masterid?: Loose
  teleList?: ContactMember[]
}

export interface ContactBook extends Open {
  departes?: (ContactGroup & { pid?: Loose; shortname?: string })[]
  classes?: (ContactGroup & { grade_id?: Loose; class_name?: string })[]
  groupes?: ContactGroup[]
  mems?: ContactMember[]
  stumem?: ContactMember[]
  parmem?: ContactMember[]
  friendes?: string[]
  leaders?: ContactMember[]
  bureauers?: ContactMember[]
  schooles?: (Open & { uniquecode?: string })[]
  timestamp?: number
}

/** An entry in the list of conversations. */
export interface MsgListEntry extends Open {
  id?: string
  type?: string
  username?: string
  avatar?: string
  num?: number
  email?: number
  notice?: number
  cid?: Loose
  /** The messages included in the counters: all up to an id, and those received from the socket since. */
  counted?: { upTo: Loose; since: Loose[] }
  content?: string
  msg?: number
  timestamp?: number
}

export interface NoticeLists {
  no?: Open[]
  deal?: Open[]
  send?: Open[]
  nototal?: number
  /** Until it is first loaded, the value is an empty list. */
  length?: number
}

/** A file shared by another app. */
export interface SharedFile extends Open {
  fileName: string
  name: string
  filePath: string
  path: string
  type: string
  /** In seconds since 1970. */
  createTime: number
  /** The path where it was received, to distinguish a new file from an older one with the same name. */
  source?: string
}

export interface DownloadedFile extends Open {
  url: string
  path: string
}

export interface DeviceService {
  uuid: string
  /** The name of a standard service, such as "heartrate" or "battery". */
  type?: string
  characteristics: {
    uuid: string
    properties: { read: boolean; write: boolean; notify: boolean; indicate: boolean }
  }[]
}

/** A Bluetooth device: found, known, or bound. For a bound one, its handler adds further fields. */
export interface BlueDevice {
  deviceId?: string
  id?: string
  name?: string
  localName?: string
  devName?: string
  /** The model, which a QR code may contain in place of the name. */
  dt?: string
  mac?: string
  /** The MAC address according to the `deviceId`. */
  mac1?: string
  /** The manufacturer data, such as "B2:0D:A1". */
  advertisDatas?: string
  advertisServiceUUIDs?: string[]
  /** The kind of device. */
  type?: string
  biketype?: string
  uuid?: string
  sn?: string
  RSSI?: Loose
  rssi?: Loose
  /** In percent; -1 or empty if it isn't known. */
  battery?: Loose
  /** True or false in the list of known devices; 2 or 0 for a bound one. */
  connected?: boolean | number
  connecttime?: Loose
  autoable?: number
  services?: DeviceService[]
  /** "00" once the device has sent data since it was connected. */
  cmdflag?: string
  heartrate?: number
  /** For the analyser's urine unit: 0 off, 1 on, 2 self-test finished. */
  urine?: number
}

export interface DeviceConnection {
  deviceId: string
  connected: boolean
  savetime: number
  /** Whether the user has disconnected the device, so that it doesn't count as lost. */
  delable?: boolean
}

/** A finished sports test. */
export interface EvaluateRecord {
  heartRatePath?: string
  uuid: string
  type: 'evaluate'
  hrname?: string
  assessTime: string
  /** In seconds. */
  assessDuration: number
  assessHrDeviceName?: string
  heartRateAvg?: number
  heartRateMax?: number
  arrangeType: number
  assessName: string
  realName?: string
  /** The owner's member code. */
  clientUserId?: string
  /** How much of the target time was spent in the zone, in percent. */
  qualifiedRate: number
  qualifiedFlag: number
  targetHeartRateLow?: number
  targetHeartRateHigh?: number
  /** In minutes. */
  targetDuration?: number
}

export interface RingData extends Open {
  datatime: string
  step: number
  stepAim: number
  distance: Loose
  calorie: Loose
  sleep: number
  sleepAim: number
  heart: unknown[]
  pressure: unknown[]
  oxygen: unknown[]
  sugar: unknown[]
  blood: unknown[]
  hrv: unknown[]
  stress: unknown[]
  progress: number
}

export interface StoreState {
  vuex_setting: Setting
  vuex_user: User
  vuex_down: DownloadedFile[]
  vuex_repost: SharedFile[]
  vuex_chat: ChatState
  vuex_device: DeviceState
  vuex_contact: ContactBook
  vuex_group: ContactGroup[]
  vuex_list: ContactMember[]
  vuex_msglist: MsgListEntry[]
  vuex_noticelist: NoticeLists
  vuex_notelist: Open[]
  vuex_child: Open
  vuex_classes: Open
  vuex_copy: Open[]
  vuex_draft: Open
  vuex_lecturer: Open
  vuex_blueDevices: BlueDevice[]
  vuex_connectDevices: Record<string, DeviceConnection>
  vuex_connecting: string[]
  vuex_bindVantor: BlueDevice
  vuex_bindHeart: BlueDevice
  vuex_bindBike: BlueDevice
  vuex_bindTreadmill: BlueDevice
  vuex_bindScale: BlueDevice
  vuex_bindYasee: BlueDevice
  vuex_bindBodyfat: BlueDevice
  vuex_bindRing: BlueDevice
  vuex_dataRing: RingData
  /** The beginnings of device names, by kind, as comma lists. */
  vuex_devicetype: Record<string, string>
  vuex_evaluatedata: EvaluateRecord[]
}

export type StoreKey = keyof StoreState

const unbound = (type: string): BlueDevice => ({
  name: '',
  mac: '',
  battery: -1,
  rssi: '',
  advertisDatas: '',
  type,
  localName: '',
  connected: 0,
  connecttime: 0,
  autoable: 0,
})

const unboundWithId = (type: string): BlueDevice => ({ deviceId: '', ...unbound(type) })

export function defaults(): StoreState {
  return {
    vuex_setting: { widemode: 0, wideauto: 1, vibrate: 1, ringtone: 1 },
    vuex_user: {
      ver: '',
      notice: 0,
      help: {},
      port: 'school',
      role: 'teach',
      flag: 'ccer',
      errMsg: '',
      username: '',
      pwd: '',
      openid: '',
      appleid: '',
      token: '',
      nodes: [],
      duty: [],
      config: {},
      unitconfig: {},
      totalconfig: {},
      userInfo: {},
      school: {},
      leave: [],
      child: [],
      regs: [],
      depart: [],
      classArr: [],
      datatype: [],
      dictionary: [],
      download: '_downloads/download',
      pushid: '',
      clientid: '',
      uniqueid: '',
      grade: [],
      subject: [],
      version: [],
      tabshow: 0,
      agree: 0,
      clockable: false,
      clockmessage: {},
      clockSearchList: [],
    },
    vuex_down: [],
    vuex_repost: [],
    vuex_chat: { mine: {}, to: {}, local: { pwd: '1', tixing: '1' } },
    vuex_device: {
      marketing: 0,
      ioslogin: 0,
      dirList: [],
      desktop: '',
      launch: {},
      devInfo: {},
      socket: 1,
      clientid: '',
      from: '',
      update: {},
      push: {},
      permission: {},
      login: {},
      httpconfig: {},
      netStatus: 2,
      errMsg: '',
      route: '',
      startup: 0,
      downRefresh: 0,
      sendList: {},
      annexlist: {},
      canvasOpt: {},
      openid: '',
      workbenchup: 0,
    },
    vuex_contact: {},
    vuex_group: [],
    vuex_list: [],
    vuex_msglist: [],
    vuex_noticelist: [],
    vuex_notelist: [],
    vuex_child: {},
    vuex_classes: {},
    vuex_copy: [],
    vuex_draft: {},
    vuex_lecturer: {},
    vuex_blueDevices: [],
    vuex_connectDevices: {},
    vuex_connecting: [],
    vuex_bindVantor: unboundWithId('vantor'),
    vuex_bindHeart: unboundWithId('heartrate'),
    vuex_bindBike: unboundWithId('bike'),
    vuex_bindTreadmill: unboundWithId('treadmill'),
    vuex_bindScale: unboundWithId('weightscale'),
    vuex_bindYasee: { ...unboundWithId('yasee'), urine: 0 },
    vuex_bindBodyfat: unbound('bodyfat'),
    vuex_bindRing: unbound('ring'),
    vuex_dataRing: {
      datatime: '',
      step: 0,
      stepAim: 8000,
      distance: '0',
      calorie: '0',
      sleep: 0,
      sleepAim: 480,
      heart: [],
      pressure: [],
      oxygen: [],
      sugar: [],
      blood: [],
      hrv: [],
      stress: [],
      progress: 0,
    },
    vuex_devicetype: {
      vantor: 'VANTOR',
      heartrate: 'CL831,CL837',
      bike: 'BIKE',
      power: 'APOWER',
      treadmill: 'WLT',
    },
    vuex_evaluatedata: [],
  }
}
