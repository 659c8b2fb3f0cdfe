import { expect } from 'vitest'
import { journey } from '../journey.ts'

journey(
  'a kept file is there after a restart, though the browser had cut its storage off',
  async ({ phone }) => {
    const { page } = phone
    await phone.open()
    await page.waitForFunction(() => '$fn' in globalThis)
    const keep = (name: string) =>
      page.evaluate(async (name) => {
        const temporary = $fn.file.blobToBlobURL(new Blob([name]))
        return (await $fn.uniapi.saveFile(temporary, `/uploads/${name}`, true)).savedFilePath
      }, name)

    await keep('first.txt')
    const browser = await page.context().newCDPSession(page)
    const { origin } = new URL(page.url())
    await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' })
    const path = await keep('second.txt')

    await page.reload()
    await page.waitForFunction(() => '$fn' in globalThis)
    const [files, facts] = await page.evaluate(
      (path) => Promise.all([$fn.uniapi.getSavedFileList('download'), $fn.uniapi.getFileInfo(path)]),
      path,
    )
    expect(files.fileList.map(({ filePath }) => filePath)).toEqual([path])
    expect(facts).toMatchObject({ name: 'second.txt', size: 10 })
  },
)

journey('keeping a file reads none of the others', async ({ phone }) => {
  await phone.open()
  await phone.page.waitForFunction(() => '$fn' in globalThis)
  const { mostRead, kept } = await phone.page.evaluate(async () => {
    const keep = (name: string) =>
      $fn.uniapi.saveFile($fn.file.blobToBlobURL(new Blob([name])), `/uploads/${name}`, true)
    for (let index = 0; index < 20; index++) await keep(`${index}.txt`)
    const reads: IDBRequest<unknown[]>[] = []
    const { getAll } = IDBObjectStore.prototype
    IDBObjectStore.prototype.getAll = function (range) {
      const read = getAll.call(this, range)
      reads.push(read)
      return read
    }
    await keep('last.txt')
    const mostRead = Math.max(...reads.map(({ result }) => result.length))
    return { mostRead, kept: (await $fn.uniapi.getSavedFileList('download')).fileList.length }
  })
  expect({ mostRead, kept }).toEqual({ mostRead: 1, kept: 21 })
})
