/*
 * Serves the app and the service from two addresses, and checks that sign-in, a popup and a
 * download work across them. The service has to start first, as its address goes into the build.
 */
import { preview } from 'vite'
import { expect } from 'vitest'
import { PASSWORD, SAMPLES } from '../../../service/core/index.ts'
import { startService } from '../../../service/index.ts'
import { buildForService } from '../builds.ts'
import { journey } from '../journey.ts'
import { fillSignIn } from '../sign-in.ts'
import { answerDialog } from '../steps.ts'

journey('on two origins, a parent is sent on to the own edition, a teacher downloads', async ({ phone }) => {
  // Starts the service without Vite's preview server, which would add its own CORS headers.
  const { url, service, close } = await startService()
  const app = await preview({
    configFile: false,
    base: './',
    logLevel: 'silent',
    build: { outDir: await buildForService(url) },
    preview: { host: '127.0.0.1', port: 0 },
  })
  try {
    await phone.page.goto(`${app.resolvedUrls?.local[0]}#/pages/login/login`)
    await fillSignIn(phone, 'parent')
    // Starts to wait before the dialog is answered, or the popup could open unnoticed.
    const parents = phone.page.waitForEvent('popup')
    await answerDialog(phone, '请跳转应用商店安装Dorrimel登录')
    expect((await parents).url()).toBe(`${url}/parents`)

    await phone.tap('使用其他账号登录')
    await phone.type('账号或手机号', 'teacher')
    await phone.type('请输入密码', PASSWORD)
    await phone.tap('登录')
    await phone.sees('七年级1班')

    await phone.page.waitForFunction(() => '$fn' in globalThis)
    const size = await phone.page.evaluate(async (address) => {
      const { tempFilePath } = await $fn.download(address)
      return (await $fn.uniapi.getFileInfo(tempFilePath)).size
    }, url + SAMPLES.pdf)
    // The phone must have got as many bytes as the service holds for that file.
    expect(size).toBe(service.school.files.read(SAMPLES.pdf)?.length)
  } finally {
    // Leaving the app ends its connections before both servers close, also after a failed check.
    await phone.page.goto('about:blank')
    await Promise.all([app.close(), close()])
  }
})
