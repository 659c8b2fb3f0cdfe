import { preview } from 'vite'
import { expect } from 'vitest'
import { PASSWORD, SAMPLES } from '../../../service/core/index.ts'
import { startService } from '../../../service/index.ts'
import { buildForService } from '../builds.ts'
import { journey } from '../journey.ts'

journey('with app and service on two origins, a teacher signs in and downloads a file', async ({ phone }) => {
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
    await phone.tap('我已阅读并同意')
    await phone.type('账号或手机号', 'teacher')
    await phone.type('请输入密码', PASSWORD)
    await phone.tap('登录')
    await phone.sees('七年级1班')

    await phone.page.waitForFunction(() => '$fn' in globalThis)
    const size = await phone.page.evaluate(async (address) => {
      const { tempFilePath } = await $fn.download(address)
      return (await $fn.uniapi.getFileInfo(tempFilePath)).size
    }, url + SAMPLES.pdf)
    expect(size).toBe(service.school.files.read(SAMPLES.pdf)?.length)
  } finally {
    await phone.page.goto('about:blank')
    await Promise.all([app.close(), close()])
  }
})
