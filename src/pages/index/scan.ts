import type { ComponentPublicInstance } from 'vue'
import { confirm } from '@/common/dialogs'
import { indexOfStr } from '@/lib/str'
import { clipboard, modal, showActionSheet, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { Open, User } from '@/store'
import { signInAt, type Asker } from './terminal'
import type { ChildEntry, OwnClass } from '@/app/user-contact'

/** The page on which a code is scanned. */
interface ScanPage extends ComponentPublicInstance, Pick<Asker, 'errornum'> {
  classes: Partial<OwnClass>
  child: ChildEntry
}

/** The person who scans a code. */
export interface Scanner {
  isLogin: boolean
  isGuest: boolean
  role: string
  /** Whether a class is selected. */
  hasClass: boolean
}

/** What to do for a scanned text. */
type Scan =
  | { act: 'open'; url: string; query: Record<string, string>; words?: string }
  | { act: 'copy'; words: string }
  | { act: 'say'; words: string }
  | { act: 'signIn' }
  | { act: 'choose'; choices: string[] }

const CODE_LENGTH = 16
const VISITOR = 'act=visitor&code='
const JOIN = 'act=add&code='

const SEND_FILE = '/pages_tool/sendfile'
const REGISTER = '/pages_teach/classes/stureg'
const SIGN_IN_USER = '用户登录'
const SIGN_IN_CLASS = '班级登录'
const CHANGE_CLASS = '班级切换'
const DROP_FILE = '文件投送'
const SIGN_IN_AGAIN = '请重新登录后再扫码'

/** Splits "command+client id". A text without an id isn't a command. */
function commandIn(text: string): [command: string, clientid: string] {
  const [, command = '', clientid = ''] = /^(\w+)\+([^]+)$/.exec(text) ?? []
  return [command, clientid]
}

function codeAfter(marker: string, text: string): string {
  const code = indexOfStr(text, marker, CODE_LENGTH)
  return code.length === CODE_LENGTH ? code : ''
}

/** The choices for a terminal's command; undefined if it isn't known. */
function choicesAt(command: string, { role, hasClass }: Scanner): string[] | undefined {
  const isTeacher = role === 'teach'
  if (command === 'classLogin') return isTeacher && hasClass ? [SIGN_IN_CLASS, DROP_FILE] : [DROP_FILE]
  if (command !== 'personLogin') return undefined
  return [...(isTeacher ? [SIGN_IN_USER] : []), DROP_FILE, ...(isTeacher && hasClass ? [CHANGE_CLASS] : [])]
}

function readJoinCode(code: string, { isLogin, role }: Scanner): Scan {
  const query = { classcode: code }
  if (isLogin && role === 'teach')
    return { act: 'open', url: '/pages_teach/classes/join', query, words: '加入班级...' }
  return { act: 'open', url: REGISTER, query }
}

export function readScan(text: string, scanner: Scanner): Scan {
  const { isLogin, isGuest } = scanner
  const visitorCode = codeAfter(VISITOR, text)
  if (visitorCode && !isGuest)
    return { act: 'open', url: '/pages_work/visitor/add', query: { uniquecode: visitorCode } }
  const classCode = text.startsWith(`${JOIN}cls`) && codeAfter(JOIN, text)
  if (classCode && !isGuest) return readJoinCode(classCode, scanner)

  const [command, clientid] = commandIn(text)
  const sendFile: Scan = { act: 'open', url: SEND_FILE, query: { clientid } }
  if (command === 'airDrop') return sendFile
  if (isGuest) {
    const isTerminal = command === 'classLogin' || command === 'personLogin'
    return isTerminal ? sendFile : { act: 'copy', words: '游客模式下已复制扫码' }
  }
  if (!isLogin) return { act: 'say', words: '请登录后再扫码' }
  if (command === 'schoolLogin' || command === 'teachLogin') return { act: 'signIn' }
  const choices = choicesAt(command, scanner)
  return choices ? { act: 'choose', choices } : { act: 'copy', words: '扫码已复制' }
}

/** The data for signing in on a terminal, or the message if something is missing. */
export function commandData(
  command: string,
  forced: string,
  { user, classes, child }: { user: User; classes: Partial<OwnClass>; child: ChildEntry },
): Open | string {
  const { id: classid, tmppwd } = classes
  const ofClass = empty(tmppwd) ? {} : { classid, tmppwd }
  const data: Open = {}
  if (command === 'schoolLogin') {
    if (!user.school || empty(user.school)) return '无学校可绑定'
    Object.assign(data, { unitcode: user.school.uniquecode }, ofClass)
  }
  if (command === 'classLogin' || forced === 'classLogin') {
    if (empty(classes)) return '无班级可登录'
    Object.assign(data, ofClass)
  }
  if (command === 'personLogin' || command === 'teachLogin') {
    const person = credentials(user, child)
    if (empty(person)) return empty(user.userInfo) ? '无用户可登录' : SIGN_IN_AGAIN
    Object.assign(data, person)
  }
  return empty(data) ? '不支持该扫码' : data
}

/** The data for signing in; empty without a password. Browsers lose that on a reload, and the name alone is useless. */
function credentials({ username, pwd, openid, userInfo, role }: User, child: ChildEntry): Open {
  if (!openid && !pwd) return {}
  const isParent = role === 'parent'
  const name = isParent ? userInfo?.uniquecode : openid ? userInfo?.mobile : username
  const fields = { username: name, pwd: openid || pwd, child: isParent ? child.uniquecode : '' }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => !empty(value)))
}

/** Opens the scanner. If the user cancels, nothing is shown. */
export async function scanCode(this: ScanPage): Promise<void> {
  const code = await this.$app.scan().catch((reason: unknown) => {
    // If the user cancelled, the reason is a text; if there is no scanner, it is a record.
    if (typeof reason !== 'string') toast('请检查网络是否正常')
    return undefined
  })
  if (code) await scanOption.call(this, code.result)
}

async function scanOption(this: ScanPage, text = ''): Promise<void> {
  if (!text) return toast('扫码识别失败')
  const scan = readScan(text, {
    isLogin: this.isLogin,
    isGuest: this.isGuest,
    role: this.vuex_user.role ?? '',
    hasClass: !empty(this.vuex_classes),
  })
  if (scan.act === 'say') return toast(scan.words)
  if (scan.act === 'copy') return copy(text, scan.words)
  if (scan.act === 'signIn') return scanDo.call(this, text)
  if (scan.act === 'choose') return choose.call(this, text, scan.choices)
  toast(scan.words)
  open.call(this, scan.url, scan.query)
}

async function copy(text: string, words: string): Promise<void> {
  const isCopied = await clipboard(text).then(
    () => true,
    () => false,
  )
  if (isCopied) return toast(words)
  // Show the text first: browsers may require a tap for copying, and the user wants to read it.
  const { confirm } = await modal('扫码内容', text, { cancelText: '关闭', confirmText: '复制' })
  if (confirm) await clipboard(text, words).catch(() => undefined)
}

function open(this: ScanPage, url: string, query: Record<string, string>): void {
  const classes = (this.vuex_user.classArr ?? []).map(({ fromid }) => fromid)
  this.go(url, {
    query,
    events: {
      // After registering a child, the member's record has changed, so sign in again.
      classStureg: (registered: unknown) => {
        if (!empty(registered)) this.$app._initLogin()
      },
    },
    success: ({ eventChannel }) => {
      if (url.endsWith('/join')) eventChannel.emit('joinClasses', classes)
    },
  })
}

async function choose(this: ScanPage, text: string, choices: string[]): Promise<void> {
  const choice = await showActionSheet(choices).catch(() => undefined)
  if (!choice) return
  const chosen = choices[choice.tapIndex]
  if (chosen === DROP_FILE) open.call(this, SEND_FILE, { clientid: commandIn(text)[1] })
  else if (chosen === CHANGE_CLASS) scanDo.call(this, text, 'classLogin')
  else if (chosen) scanDo.call(this, text)
  else toast('未识别操作')
}

async function signInAgain(this: ScanPage): Promise<void> {
  const reason = '登录屏幕需要您的密码，浏览器刷新后不再保留'
  if (await confirm(SIGN_IN_AGAIN, reason, { confirmText: '去登录' })) this.go(this.$base.login)
}

/** Signs the member, class or school in on a terminal. */
function scanDo(this: ScanPage, text = '', forced = ''): void {
  if (!this.isLogin) return toast('请登录后再扫码')
  const [command, clientid] = commandIn(text)
  const data = commandData(command, forced, {
    user: this.vuex_user,
    classes: this.classes,
    child: this.child,
  })
  if (data === SIGN_IN_AGAIN) return void signInAgain.call(this)
  if (typeof data === 'string') return toast(data)
  signInAt(this, clientid, data)
}
