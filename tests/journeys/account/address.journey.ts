import { expect } from 'vitest'
import { classCode, named, type Member } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { select } from '../office/steps.ts'
import type { Phone } from '../phone.ts'
import { fillSignIn } from '../sign-in.ts'
import { isOnTab, write } from '../steps.ts'

const REPAIRS = '/pages_work/repair/repair'
const CLASS = classCode(18)

const isOn = ({ page }: Phone, route: string) => page.waitForURL(`**/#${route}`)
const isAskedWho = (phone: Phone) => phone.sees('游客登录')

interface Form {
  address: string
  fill(phone: Phone): Promise<void>
  path: string
  /** What the request says about its author. */
  sends(author: Member): object
}

const forms: Record<string, Form> = {
  'a repair report': {
    address: '/pages_work/repair/add',
    async fill(phone) {
      await phone.type('请输入报修地点', '实验楼201')
      await write(phone, '灯管不亮')
    },
    path: '/Logistic.Repair/add',
    sends: ({ school_id, mem_id, mobile }) => ({ school_id, mem_id, mobile }),
  },
  'a letter': {
    address: '/pages_work/mailbox/letters',
    async fill(phone) {
      await phone.type('请输入标题', '午餐')
      await write(phone, '希望加个保温桶')
    },
    path: '/Electronic.Suggest/add',
    sends: ({ school_id, uniquecode: memcode }) => ({ school_id, memcode }),
  },
  'a complaint': {
    address: '/pages_mine/kefu/add?flag=1',
    fill: (phone) => phone.type('请描述您要投诉的内容', '视频总是卡住'),
    path: '/Soft.Kefu/add',
    sends: ({ uniquecode, name }) => ({ uniquecode, name }),
  },
  'an application to join a class': {
    address: `/pages_teach/classes/join?classcode=${CLASS}`,
    async fill(phone) {
      await phone.sees(/^一年级1班/)
      await select(phone, '请选择任教学科', '语文')
    },
    path: '/Unit.ClassMember/joinClass',
    sends: ({ mem_id, uniquecode: memcode }) => ({ mem_id, memcode, classcode: CLASS }),
  },
  'a task': {
    address: '/pages_index/homework/submit',
    async fill(phone) {
      await phone.sees('语文')
      await phone.type('请输入作业内容', '背诵《春》')
    },
    path: '/Course.Homework/add',
    sends: ({ school_id, uniquecode: sender }) => ({ school_id, sender, subjectid: expect.any(Number) }),
  },
  'a resource for a chapter': {
    address: '/pages_teach/prepare/add',
    async fill(phone) {
      await select(phone, '请选择导案', '期中试卷讲评')
      await phone.type('请输入描述', '讲评提纲')
      await write(phone, '先看作文')
      await phone.tap('课前')
    },
    path: '/Course.PlanRes/add',
    sends: ({ school_id, mem_id }) => ({ school_id, mem_id, title_id: expect.anything() }),
  },
}

for (const [name, { address, fill, path, sends }] of Object.entries(forms)) {
  journey(`${name} from an address opened while signed out names its author`, async ({ phone, school }) => {
    await phone.open(address)
    // On a bad line, the form is there before the school's lists.
    const release = await holdRequests(phone.page, '/Unit.Member/getSchool')
    await fillSignIn(phone, 'teacher')
    await isOn(phone, address.split('?')[0])
    release()
    await fill(phone)
    const [request] = await Promise.all([phone.page.waitForRequest(`**${path}`), phone.tap('提交')])
    expect(request.postDataJSON()).toMatchObject(sends(named(school.school, 'teacher')))
  })
}

journey('who doesn’t sign in for an address is home on the way back', async ({ phone }) => {
  await phone.open(REPAIRS)
  await isAskedWho(phone)
  await phone.page.reload()
  await isAskedWho(phone)
  await phone.back()
  await isOnTab(phone, '主页')

  await phone.open(REPAIRS)
  await phone.tap('返回')
  await isOnTab(phone, '主页')
  await phone.open('/pages_work/visitor/appoint')
  await phone.sees('我的预约')
})

journey('an address waits for whoever signs in after somebody else, or again', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_mine/selfMessage')
  await phone.tap('退出当前账号')
  await phone.tap('确定')
  await isOnTab(phone, '主页')
  await phone.page.reload()
  await phone.open(REPAIRS)
  await fillSignIn(phone, 'office')
  await isOn(phone, REPAIRS)
  await phone.sees('紧急电话')

  await phone.page.evaluate(() => {
    const user = JSON.parse(localStorage['lifeData.vuex_user'])
    localStorage['lifeData.vuex_user'] = JSON.stringify({ ...user, expired: user.token })
  })
  await phone.page.reload()
  await phone.type('请输入密码', PASSWORD)
  await phone.tap('登录')
  await isOn(phone, REPAIRS)
  await phone.sees('紧急电话')
})
