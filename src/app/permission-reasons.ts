import { $native } from '@/lib/native'
import { getSystem } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'
import { permissions } from '@/runtime/permissions'
import { $uStore, state } from '@/store'
import type { PermissionAnswers } from './permission-listener'

interface Reason {
  permission: string
  name: string
  content: string
}

const reason = (permission: string, name: string, content: string): Reason => ({
  permission: `android.permission.${permission}`,
  name,
  content,
})

/** What each permission is for. If several are refused, the first one listed here is mentioned. */
const REASONS = [
  reason(
    'READ_EXTERNAL_STORAGE',
    '存储(含相册)读取',
    '用于Keldor训练、班校通知、今日课堂和文件投送拍摄的图片或视频上传',
  ),
  reason(
    'WRITE_EXTERNAL_STORAGE',
    '存储(含相册)写入',
    '用于今日课堂、课内外资源、图片、视频或文件等保存本地后查看',
  ),
  reason('CAMERA', '摄像头', '用于Keldor训练、报修服务和文件投送等图片或视频上传'),
  reason('CALL_PHONE', '电话', '用于Keldor训练和班级管理中成员之间电话联系'),
  reason('RECORD_AUDIO', '录音', '用于Keldor训练等语音发送'),
  reason('ACCESS_COARSE_LOCATION', '定位', '用于Vantor设备蓝牙连接'),
  reason('ACCESS_FINE_LOCATION', '定位', '用于签到打卡'),
  reason('ACCESS_BACKGROUND_LOCATION', '定位', '用于辅助签到自动打卡'),
]

let known = REASONS
let card: HTMLElement | undefined

/** Explains at the top of the screen what permissions are for, while the system asks below. */
export async function showReasons(names: string[]): Promise<void> {
  hideReasons()
  const asked = known.filter(({ permission }) => names.includes(permission))
  if (!asked.length) return
  card = document.body.appendChild(document.createElement('aside'))
  card.setAttribute('role', 'status')
  card.style.cssText =
    'position:fixed;z-index:3000;inset:calc(var(--safe-top) + 12px) 12px auto;padding:4px 16px 12px;' +
    'border-radius:var(--radius);background:rgb(31 36 48 / 94%);color:#ccc;font-size:14px'
  for (const { name, content } of asked) {
    const title = card.appendChild(document.createElement('h4'))
    title.style.cssText = 'margin:12px 0 4px;color:#fff;font-size:17px'
    title.textContent = `申请${name}权限`
    card.append(content)
  }
}

function hideReasons(): void {
  card?.remove()
  card = undefined
}

/** Explains where a refused permission can be granted. */
export async function explainRefusal(answers: PermissionAnswers): Promise<void> {
  hideReasons()
  const denied = REASONS.filter(({ permission }) => answers[permission] === 'denied')
  const others = REASONS.filter((row) => !denied.includes(row))
  // This maker's phones don't ask again after a refusal, so don't explain a question that won't appear.
  if (getSystem('brand').toLowerCase() === 'huawei' && others.length) known = others
  const [first] = denied
  if (!first) return
  const content = `${first.name}权限已被拒绝，该权限${first.content},请前往设置中开启`
  const { confirm } = await feedback.modal({ content })
  if (confirm) $native.gotoAppSetting(denied.length === 1 ? $native.getPermissionKey(first.permission) : '')
}

export async function remindOfNotices(): Promise<void> {
  const isMissing = permissions.state('notifications') === 'unsupported'
  if (isMissing || $native.getNotice(false) || state.vuex_user.notice) return
  $uStore('vuex_user.notice', 1)
  const { confirm } = await feedback.modal({
    title: '通知权限开启提醒',
    content: '你还没有开启通知权限，无法接受到消息通知，是否前往设置',
    ofApp: true,
  })
  if (confirm) $native.openNotice(false)
}

export async function askConsent(): Promise<boolean> {
  const { confirm } = await feedback.modal({
    title: '用户协议与隐私政策',
    // At the first start nobody is signed in, so say where to find the documents.
    content: '为向您推送消息，我们需要使用设备标识。详细内容见登录页下方的《服务协议》和《隐私政策》。',
    cancelText: '暂不同意',
    confirmText: '同意',
    ofApp: true,
  })
  return confirm
}
