/*
 * Plays sounds in real time and reads the state from what a person sees. A button is called "播放"
 * at rest and "暂停" while its sound plays, so waiting for a name to appear or vanish means waiting
 * for playback to start or stop.
 */
import { expect } from 'vitest'
import { galleryJourney, type Scene } from '../journey.ts'

async function open({ phone }: Scene, show: string) {
  // Otherwise the app would ask for this permission in the middle of the song.
  await phone.page.context().grantPermissions(['notifications'])
  await phone.open(`/gallery?show=${show}`)
}

galleryJourney('a tap on a voice message plays it to its end, another tap interrupts it', async (scene) => {
  const { phone } = scene
  const bubble = (name: string) => phone.page.getByRole('button', { name, exact: true }).first()
  await open(scene, 'voices')
  await phone.tap('播放语音 8秒')
  await bubble('暂停语音 8秒').waitFor()
  await phone.tap('播放语音 2秒')
  await bubble('暂停语音 2秒').waitFor()
  // Counting doesn't wait, so this comes after the second message has started. By then, the first
  // must have stopped.
  expect(await bubble('暂停语音 8秒').count()).toBe(0)
  await bubble('暂停语音 2秒').waitFor({ state: 'detached' })

  await phone.tap('播放语音 8秒')
  await phone.tap('暂停语音 8秒')
  await bubble('暂停语音 8秒').waitFor({ state: 'detached' })
})

galleryJourney('a player goes on where the finger leaves the slider', async (scene) => {
  const { phone } = scene
  await open(scene, 'audio')
  const player = phone.page.locator('.audio', { hasText: '静夜思' })
  await player.getByRole('button', { name: '播放', exact: true }).click()
  await player.getByText('00:01/01:35').waitFor()
  const slider = player.getByRole('slider', { name: '播放进度' })
  const { x, y, width, height } = (await slider.boundingBox())!
  const { mouse } = phone.page
  await mouse.move(x + 5, y + height / 2)
  await mouse.down()
  await mouse.move(x + width / 2, y + height / 2, { steps: 4 })
  // Half of 01:35 is 47.5 seconds, so the time already follows the finger before it is lifted.
  await player.getByText(/^00:4\d\/01:35$/).waitFor()
  await mouse.up()
  // Some three seconds after the finger leaves, the clock passes 00:50, which shows that the sound
  // goes on from there.
  await player.getByText(/^00:5\d\/01:35$/).waitFor()
  await player.getByRole('button', { name: '暂停' }).click()
  await player.getByRole('button', { name: '播放', exact: true }).waitFor()
  await phone.sees('文件')
})

galleryJourney('a playlist goes on by itself', async (scene) => {
  const { phone } = scene
  await open(scene, 'audio-list')
  const player = phone.page.locator('.player').first()
  await player.getByText('00:02').waitFor()
  await player.getByRole('button', { name: '播放', exact: true }).click()
  await player.getByText('00:03').first().waitFor()
  // Nothing was tapped since "播放", so the player has reached the third piece by itself. The "暂停"
  // button shows that it is still playing.
  await player.getByText('第三课 小马过河').waitFor()
  await player.getByRole('button', { name: '暂停' }).waitFor()
})
