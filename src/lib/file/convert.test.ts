/*
 * Sends four bytes through data URLs, blobs, paths and object URLs and back, and checks how the
 * files made on the way are named.
 */
import { expect, it } from 'vitest'
import { files } from '@/runtime/files'
import {
  base64ToPath,
  blobToDataURL,
  bloburlToBlob,
  bloburlToDataURL,
  bloburlToFile,
  dataURLtoBlob,
  dataURLtoFile,
  pathToBase64,
} from './convert'

const PICTURE = 'data:image/png;base64,AAEC/w=='

it('carries the bytes through every form', async () => {
  expect([...new Uint8Array(await dataURLtoBlob(PICTURE).arrayBuffer())]).toEqual([0, 1, 2, 255])
  expect(await blobToDataURL(dataURLtoBlob(PICTURE))).toBe(PICTURE)
  expect(await pathToBase64(await base64ToPath(PICTURE))).toBe(PICTURE)
  expect(await bloburlToDataURL(files.address(dataURLtoBlob(PICTURE), 'a.png'))).toBe(PICTURE)
  expect(await dataURLtoBlob('data:text/plain,%E4%BD%A0%20a').text()).toBe('你 a')
  // Without a 'data:' header the whole text is cut off as the start, which leaves an empty blob.
  expect(dataURLtoBlob('nonsense').size).toBe(0)
})

it('names what it makes', async () => {
  // Both can be made in the same millisecond; the counter behind the time keeps their names apart.
  const paths = await Promise.all([base64ToPath(PICTURE), base64ToPath(PICTURE)])
  const names = paths.map((path) => path.replace(/.*\//, ''))
  expect(names[0]).toMatch(/^\d+\.png$/)
  expect(names[0]).not.toBe(names[1])
  await expect(base64ToPath('AAEC')).rejects.toThrow('base64 error')
  expect(dataURLtoFile(PICTURE, 'photo').name).toBe('photo.png')
  const url = files.address(new Blob(['a']), 'a.txt')
  expect((await bloburlToFile(url)).name).toBe('file.pdf')
  expect((await bloburlToFile(url, '.xlsx')).name).toMatch(/^\d{13}\.xlsx$/)
  await expect(bloburlToBlob('blob:gone')).rejects.toBe(false)
})
