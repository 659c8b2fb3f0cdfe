/*
 * Records sound in the browser and follows a take through pausing, a failed upload and a second
 * try, then through playing, deleting and restoring. Both tests grant the microphone before the
 * page opens and use the running clock to know how much has been recorded.
 */
import { expect, vi } from 'vitest'
import { galleryJourney } from '../journey.ts'
import type { Phone } from '../phone.ts'

async function open(phone: Phone) {
  await phone.page.context().grantPermissions(['notifications', 'microphone'])
  await phone.open('/gallery?show=record')
}

galleryJourney(
  'a message spoken with a pause arrives whole, also after a dead spot',
  async ({ phone, school }) => {
    const { page } = phone
    phone.expectTrouble(/ERR_FAILED|Base\/upload/)
    // Aborts the first upload only, so that the tap on "上传失败，重试" gets through.
    await page.route('**/Base/upload*', (route) => route.abort(), { times: 1 })
    await open(phone)
    await phone.tap('录音')
    const panel = page.getByRole('dialog')
    const speak = async (until: RegExp) => {
      await panel.getByRole('button', { name: '开始录音' }).tap()
      await panel.getByText(until).waitFor()
    }
    await speak(/00:00:0[2-9]/)
    await panel.getByRole('button', { name: '暂停录音' }).tap()
    // The back key asks first, so that the recording isn't lost by mistake.
    await page.goBack()
    await phone.sees('录音未保存,确定要退出?')
    await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).tap()
    // The clock goes on from the first part: it stood at two seconds or more and must now reach
    // four.
    await speak(/00:00:0[4-9]/)
    await panel.getByRole('button', { name: '保存' }).tap()

    // The spy still stores the file. It is set before the retry, so its first result is the
    // address of the upload that succeeds.
    const store = vi.spyOn(school.school.files, 'addFromDisk')
    await phone.tap('上传失败，重试')
    await phone.sees('已发送')
    const [{ value: url }] = store.mock.results
    const seconds = await page.evaluate(async (address) => {
      const sound = await new AudioContext().decodeAudioData(await (await fetch(address)).arrayBuffer())
      return sound.duration
    }, url)
    // Four seconds were on the clock, and the first part alone would last only about two. The half
    // second leaves room for inexact cuts.
    expect(seconds).toBeGreaterThan(3.5)
  },
)

galleryJourney('a take can be heard, deleted and had back', async ({ phone }) => {
  const { page } = phone
  await open(phone)
  const panel = page.locator('section.record').first()
  await panel.getByRole('button', { name: '开始录音' }).tap()
  await panel.getByText(/00:00:0[1-9]/).waitFor()
  await panel.getByRole('button', { name: '保存' }).tap()
  const take = panel.getByRole('button', { name: /第1录音/ })
  await take.tap()
  // Waits until the recording has been played to its end.
  await panel.locator('i[style="width: 100%;"]').waitFor()
  const hold = async () => {
    const { x, y } = (await take.boundingBox())!
    await page.mouse.move(x + 20, y + 20)
    await page.mouse.down()
    await phone.outlast(600)
    await page.mouse.up()
  }
  await hold()
  await phone.sees('是否删除当前录音')
  await phone.tap('确定')
  await phone.sees('第1录音删除')
  await phone.seesNo('是否删除当前录音')
  // A deleted take still has "第1录音" in its name, so the same locator finds it. Holding it again
  // restores it without a question.
  await hold()
  await phone.seesNo('第1录音删除')
})
