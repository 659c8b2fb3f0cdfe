import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'
import type { Phone } from '../phone.ts'
import { editor } from '../steps.ts'

const PHOTO = {
  name: '合影.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
}

/** The HTML that the editor would store. Waits until it contains `words`. */
async function stored({ page }: Phone, index: number, words: string): Promise<string> {
  const output = page.locator('output').nth(index)
  await output.filter({ hasText: words }).waitFor()
  return (await output.textContent()) ?? ''
}

async function use({ page }: Phone, ...names: string[]) {
  for (const name of names) {
    await page.getByRole('toolbar').getByRole('button', { name, exact: true }).filter({ visible: true }).tap()
  }
}

galleryJourney('a notice is written, with a picture that only arrives the second time', async ({ phone }) => {
  const { page } = phone
  const type = (words: string) => page.keyboard.insertText(words)
  const nextLine = () => page.keyboard.press('Enter')
  phone.expectTrouble(/ERR_FAILED|Base\/upload/)
  await page.route('**/Base/upload*', (route) => route.abort(), { times: 1 })
  await phone.open('/gallery?show=editor')
  await editor(phone, 0).tap()
  await type('研学通知')
  await use(phone, '二级标题', '格式', '居中')
  await nextLine()
  await use(phone, '左对齐', '字体')
  await type('请带')
  await use(phone, '加粗')
  await type('雨具')
  await use(phone, '加粗')
  await type('：')
  await nextLine()
  await use(phone, '布局', '待办列表')
  await type('水杯')
  await nextLine()
  await type('午餐')
  await nextLine()
  await nextLine()

  const chosen = page.waitForEvent('filechooser')
  await use(phone, '插入图片')
  await phone.tap('相册中选择')
  await (await chosen).setFiles(PHOTO)
  await phone.sees('上传失败')
  await phone.tap('重新上传')
  expect(await stored(phone, 0, '/uploads/')).toMatch(
    new RegExp(
      '^<h2 style="text-align: center;">研学通知</h2><p style="text-align: left;">请带<b>雨具</b>：</p>' +
        '<ul style="list-style-type: &quot;☐ &quot;;"><li>水杯</li><li>午餐</li></ul>' +
        '<p><img src="/uploads/[^"]+png" alt="合影.png" style="max-width: 100%;"></p>$',
    ),
  )

  await editor(phone, 0).getByText('请带').tap()
  await use(phone, '清空')
  await phone.sees('请输入内容')
  await use(phone, '撤销')
  await type('上')
  expect(await stored(phone, 0, '上')).toContain('研学通知')
  await phone.tap('A notice to write')
  await phone.seesNo('布局')
})

galleryJourney('at a desk, one types on after a link or a colour', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  const { keyboard } = desk.page
  const isBack = () => desk.page.locator('[contenteditable=true]:focus').waitFor()
  await desk.open('/gallery?show=editor')
  await editor(desk, 0).click()
  await keyboard.insertText('报名表')
  await keyboard.press('Shift+Home')
  await desk.tap('插入链接')
  await desk.type('输入网址...', 'school.cn')
  await keyboard.press('Enter')
  await isBack()
  await keyboard.insertText('请')
  await desk.tap('文字颜色')
  await desk.tap('确认')
  await isBack()
  await keyboard.insertText('尽快')
  await desk.tap('插入链接')
  await keyboard.press('Escape')
  await isBack()
  await keyboard.insertText('交：')
  await desk.tap('插入链接')
  await desk.type('输入说明', '网页')
  await desk.type('输入网址...', 'school.cn')
  await keyboard.press('Enter')
  await isBack()
  await keyboard.insertText('！')
  const linked = (text: string) => `<a href="http://school.cn">${text}</a>`
  expect(await stored(desk, 0, '！')).toBe(
    `<p>${linked('报名表')}请<span style="color:#ff0000">尽快交：${linked('网页')}！</span></p>`,
  )
})

galleryJourney(
  'a picture stands where it was inserted, whatever is typed meanwhile',
  async ({ anotherPhone }) => {
    const desk = await anotherPhone({ atDesk: true })
    const { keyboard } = desk.page
    let arrive = () => {}
    const isLate = new Promise<void>((resolve) => (arrive = resolve))
    await desk.page.route('**/Base/upload*', (route) => isLate.then(() => route.continue()))
    await desk.open('/gallery?show=editor')
    await editor(desk, 0).click()
    await keyboard.insertText('合影：')
    await desk.tap('插入图片')
    await desk.pickFile('相册中选择', PHOTO)
    await editor(desk, 0).and(desk.page.locator(':focus')).waitFor()
    await keyboard.press('Enter')
    await keyboard.insertText('周五')
    arrive()
    await stored(desk, 0, '/uploads/')
    await keyboard.insertText('交')
    expect(await stored(desk, 0, '周五交')).toMatch(/^<p>合影：<img [^>]+><\/p><p>周五交<\/p>$/)

    // If nothing is typed meanwhile, the text goes on behind the picture.
    await desk.tap('插入图片')
    await desk.pickFile('相册中选择', PHOTO)
    await stored(desk, 0, '周五交<img')
    await keyboard.insertText('。')
    expect(await stored(desk, 0, '。')).toMatch(/<p>周五交<img [^>]+>。<\/p>$/)
  },
)

galleryJourney('pictures aren’t pasted, and the writer learns it', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  const paste = (type: string, content: string) =>
    editor(desk, 0).evaluate(
      (text, [type, content]) => {
        const clipboardData = new DataTransfer()
        if (type === 'text/html') clipboardData.setData(type, content)
        else clipboardData.items.add(new File([content], 'a', { type }))
        text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
      },
      [type, content],
    )
  await desk.open('/gallery?show=editor')
  await editor(desk, 0).click()
  await paste('text/html', '<p>春游<img src="file:///C:/a.png" width="300"></p>')
  await desk.sees('图片没有粘贴，请另行上传')
  expect(await stored(desk, 0, '春游')).toBe('<p>春游</p>')
  await desk.seesNo('图片没有粘贴，请另行上传')
  await paste('image/png', 'x')
  await desk.sees('图片没有粘贴，请另行上传')
})

galleryJourney('numbers typed before lines become those of a list', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  await desk.open('/gallery?show=editor')
  await editor(desk, 0).click()
  await desk.page.keyboard.type('1. 水杯\n2. 雨具\n3.5元')
  expect(await stored(desk, 0, '3.5元')).toBe('<ol><li>水杯</li><li>雨具</li><li>3.5元</li></ol>')
})

galleryJourney('whatever a stored text holds survives an edit', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=editor')
  const given = await stored(phone, 1, '各位家长')
  await editor(phone, 1).getByText('各位家长').tap()
  await page.keyboard.press('Home')
  await page.keyboard.insertText('尊敬的')
  const edited = await stored(phone, 1, '尊敬的')
  for (const part of given.split('\n').filter((line) => !line.includes('各位家长'))) {
    expect(edited).toContain(part)
  }
  expect(edited).toContain('<p style="line-height: 2">尊敬的各位家长')

  // A sound can be cut and pasted like text.
  const sound = editor(phone, 1).locator('img[alt=校长寄语]')
  await sound.evaluate((card) => getSelection()?.getRangeAt(0).selectNode(card))
  await page.keyboard.press('Control+x')
  await page.keyboard.press('Control+Home')
  await page.keyboard.press('Control+v')
  await stored(
    phone,
    1,
    '<h3 style="text-align: center"><audio src="/uploads/notice.mp3" name="校长寄语" controls="">',
  )

  await editor(phone, 1).getByText('研学安排表').tap()
  await use(phone, '插入链接')
  await phone.type('输入网址...', 'school.cn/plan')
  await phone.tap('确定')
  await stored(phone, 1, '<a href="http://school.cn/plan">研学安排表</a>')
})
