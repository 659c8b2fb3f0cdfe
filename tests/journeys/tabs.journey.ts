import { journey } from './journey.ts'

journey('the app opens and its five tabs switch', async ({ phone }) => {
  await phone.open()
  for (const tab of ['微课', '工作台', '通讯录', '我的', '主页']) {
    await phone.tap(tab)
    await phone.page.getByRole('tab', { name: tab, selected: true }).waitFor()
  }
})
