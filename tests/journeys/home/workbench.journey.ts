/*
 * Follows the workbench from its tiles to the pages behind them, for teachers and for bureaus that
 * look down at their schools or up at their superiors. `openWorkbench` is the common start, and
 * `opens` compares the route and options of the top page with what a tap should have led to.
 * Reloads in between show what is kept: hidden modules, the chosen unit, the open page.
 */
import { expect, vi } from 'vitest'
import { journey } from '../journey.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'

async function openWorkbench(phone: Phone, account: string) {
  await signIn(phone, account)
  await phone.tap('工作台')
}

/** Waits until the top page has this route and these options. */
const opens = (phone: Phone, page: object) => {
  // This runs in the page, where `$fn` is a global. Route and options are merged into one flat
  // object, so { route: '/a', options: { id: '1' } } is compared as { route: '/a', id: '1' }. An
  // option that isn't expected makes the comparison fail.
  const opened = () => {
    const { route, options } = $fn.uniapi.page()!
    return { route, ...options }
  }
  return vi.waitFor(async () => expect(await phone.page.evaluate(opened)).toEqual(page), PATIENCE)
}

journey(
  'a module that is hidden on one phone is hidden on the other too',
  async ({ phone, anotherPhone }) => {
    await openWorkbench(phone, 'teacher')
    // The same label opens and closes the settings. While they are open, a tap on a module
    // switches it between shown and hidden.
    await phone.tap('办公管理设置')
    await phone.tap('薪资查询')
    await phone.tap('办公管理设置')
    await phone.seesNo('薪资查询')

    const tablet = await anotherPhone()
    await openWorkbench(tablet, 'teacher')
    // Another module has to be there first, since 薪资查询 is also missing from a workbench that
    // hasn't loaded yet.
    await tablet.sees('报名服务')
    await tablet.seesNo('薪资查询')
    await tablet.tap('办公管理设置')
    await tablet.tap('薪资查询')
    // Leaving the settings without closing them saves the choice, too.
    await tablet.tap('主页')

    await phone.page.reload()
    await phone.sees('薪资查询')

    const colleague = await anotherPhone()
    await openWorkbench(colleague, 'office')
    await colleague.sees('薪资查询')
  },
)

journey('a bureau looks at one of its schools', async ({ phone, school }) => {
  // This name would break an address if it weren't encoded.
  school.school.schools.find(({ id }) => id === 102)!.name = 'A&B#1'
  await openWorkbench(phone, 'bureau2')
  await phone.sees('签到打卡')
  await phone.tap('德育工作')
  await phone.sees('选择下级学校')
  await phone.sees('小杉树幼儿园')
  await phone.page.getByRole('combobox').click()
  // The kindergarten serves as the probe: it goes with the filter for primary schools, comes back
  // with 全部, and goes again with the search by name.
  await phone.tap('小学')
  await phone.seesNo('小杉树幼儿园')
  await phone.page.getByRole('combobox').click()
  await phone.tap('全部')
  await phone.sees('小杉树幼儿园')
  await phone.type('请输入名称', 'A&B')
  await phone.page.keyboard.press('Enter')
  await phone.seesNo('小杉树幼儿园')
  await phone.tap('A&B#1')
  // Options come from the address and are therefore strings, so the id 102 is expected as '102'.
  // The name must arrive whole, with its & and #.
  await opens(phone, {
    route: '/pages_work/supervision/index',
    title: '德育工作',
    evaluate: expect.any(String),
    schoolname: 'A&B#1',
    school_id: '102',
  })
  await phone.tap('·全学期')
  await phone.tap('上学期')
  await phone.tap('下学期')
  await phone.tap('确定')
  await phone.sees('·下学期')
})

journey('the city’s bureau reads what a district and a school have filed', async ({ phone }) => {
  await openWorkbench(phone, 'bureau')
  await phone.tap('德育工作')
  await phone.tap('临溪区教育体育局')
  await phone.sees('全区德育工作交流会纪要')
  // The same name is tapped a second time: the first tap showed the district's own papers, this
  // one leads on to its schools.
  await phone.tap('临溪区教育体育局')
  await phone.tap('晨光初级中学')
  await phone.sees('德育工作自查报告')
  await phone.page.reload()
  await phone.sees('德育工作自查报告')
  await phone.sees('晨光初级中学')
})

journey('a unit finds what the bureau above evaluates', async ({ phone, school }) => {
  await openWorkbench(phone, 'bureau2')
  await phone.sees('政策落实')
  await phone.tap('上级工作')
  // Waits until the unit's own modules have gone, so that the next tap meets one of the bureau
  // above.
  await phone.seesNo('政策落实')
  await phone.tap('教学管理')
  const { id } = school.school.evaluation.projects.find(({ name }) => name === '教学管理')!
  const page = { route: '/pages_work/teaching/index', pid: String(id), title: '教学管理' }
  await opens(phone, page)
  // After a restart, the workbench shows the school's own work again. Only the open page stays.
  await phone.page.reload()
  await phone.sees('教学常规检查办法')
  // Before the reload the page matched without `workbenchup`; now it has to carry it.
  await opens(phone, { ...page, workbenchup: '1' })
})
