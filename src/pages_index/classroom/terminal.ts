import type { ComponentPublicInstance } from 'vue'
import type { App } from '@/app/app'
import type { SocketClient } from '@/lib/socket'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import type { DayClass } from './day'

export interface Scanner extends Pick<ComponentPublicInstance, '$later' | 'isLogin'> {
  $app: Pick<App, 'checkOnline'>
  $socket: Pick<SocketClient, 'cmd'>
  classes?: DayClass
  /** How often in a row asking for the connected terminals has failed. */
  errornum: number
}

const COMMANDS = ['classLogin', 'personLogin']
const RETRY_TIME = 300
const MOST_FAILURES = 3

/** Signs the class in on the terminal whose code was scanned: "classLogin+" followed by its connection's id. */
export async function switchClass(page: Scanner, code: string): Promise<void> {
  if (!page.isLogin) return toast('请登录后再扫码')
  const [command, clientid] = code.split('+')
  if (!COMMANDS.includes(command) || !clientid) return toast('不支持该扫码')
  if (!page.classes) return toast('无班级可登录')
  const { classid, tmppwd } = page.classes
  if (empty(tmppwd)) return toast('不支持该扫码')

  const presence = await page.$app.checkOnline(clientid).catch(() => undefined)
  if (presence === undefined) {
    if (page.errornum > MOST_FAILURES) return toast('服务异常，请稍后再试')
    page.errornum++
    return void page.$later(() => void switchClass(page, code), RETRY_TIME)
  }
  page.errornum = 0
  if (empty(presence)) return toast('对方不在线')
  toast('班级切换中...')
  page.$socket
    .cmd({ mid: clientid, type: 'cmdMessage', data: { classid, tmppwd } })
    ?.catch(() => toast('服务异常，请稍后再试'))
}
