/*
 * Tests `Files` through its public methods, with the real catalogue and the browser's disk and
 * outlets. One group checks how paths and names are normalised or refused, the other what changes
 * do to the stored files and the index. Tests that need files create their own disk, so none carry
 * over, and expected errors pass through `refusal`, which turns them into text.
 */
import { createHash } from 'node:crypto'
import { describe, expect, it, vi } from 'vitest'
import { browserDisk } from './browser-disk'
import { Files } from './files'
import { browserOutlets } from './browser-outlets'
import { plainName } from './paths'

/** Files in memory, as in a browser that forbids its database: happy-dom has none. */
async function freshFiles(): Promise<Files> {
  // `openDatabase` rejects without `indexedDB`, and `connect` takes that as having no database, so
  // changes go straight to the map inside this disk.
  const files = new Files(browserDisk(), browserOutlets)
  await files.ready()
  return files
}

/**
 * Awaiting inside the `try` catches both errors thrown at once, as by `resolve`, and rejected
 * promises. If nothing fails, the returned text contains none of the expected reasons, so the
 * caller's check fails.
 */
async function refusal(work: () => unknown): Promise<string> {
  try {
    await work()
  } catch (error) {
    return (error as { errMsg: string }).errMsg
  }
  return 'it was accepted'
}

describe('paths', () => {
  it.each([
    ['_downloads', '_downloads'],
    ['_downloads/a//./b.txt', '_downloads/a/b.txt'],
    ['_downloads/a/../b.txt', '_downloads/b.txt'],
    [' _doc/中文 名.pdf ', '_doc/中文 名.pdf'],
    ['/storage/downloads/a.txt', '_downloads/a.txt'],
    ['file:///storage/documents/a%20b.log', '_documents/a b.log'],
    ['https://localhost/_capacitor_file_/data/doc/a%20b.png', '_doc/a b.png'],
  ])('%s is %s', async (path, normal) => {
    expect((await freshFiles()).resolve(path)).toBe(normal)
  })

  // `_downloads/a/../../_doc/b.txt` is refused although it would end in another root: climbing
  // above the first one is enough.
  it.each([
    '',
    'a.txt',
    '/uploads/a.jpg',
    'https://school.example/_capacitor_file_/data/doc/a.png',
    '_downloadsx/a.txt',
    '_downloads/../a.txt',
    '_downloads/a/../../_doc/b.txt',
    'file:///storage/downloads/%2e%2e/secret.txt',
    '_doc/a\0.txt',
  ])('%j leads out of the folders', async (path) => {
    const files = await freshFiles()
    expect(await refusal(() => files.resolve(path))).toMatch(/folder|zero/)
    expect(files.exists(path)).toBe(false)
    expect(files.localUrl(path)).toBe('')
  })

  // `%252F` is encoded twice: it becomes `%2F`, then `/`, so decoding once would leave the folders
  // in the name.
  it.each([
    ['报告 1.pdf', '报告 1.pdf'],
    ['folder%2F%E6%8A%A5%E5%91%8A%201.pdf', '报告 1.pdf'],
    ['..%252F..%252Fsecret.txt', 'secret.txt'],
    ['C:\\photos\\a.jpg', 'a.jpg'],
    ['100%.txt', '100%.txt'],
    ['a/..', ''],
    ['.', ''],
    ['a\n\0b.txt', 'ab.txt'],
  ])('the plain name of %j is %j', (name, plain) => {
    expect(plainName(name)).toBe(plain)
  })
})

describe('files', () => {
  it('writes, grows, reads and lists them', async () => {
    const files = await freshFiles()
    // The appends start together and rely on `inTurn` to keep their order. The size below is 3 + 4
    // + 6 = 13 bytes.
    await Promise.all(
      ['one', ' two', ' three'].map((text) => files.write('_doc/log/a.log', text, { append: true })),
    )
    expect(await files.readText('_doc/log/a.log')).toBe('one two three')
    expect(files.stat('_doc/log/a.log')).toMatchObject({ name: 'a.log', folder: false, size: 13 })
    await files.mkdir('_doc/empty')
    await files.write('_doc/a.txt', 'a')
    expect(files.list('_doc').map(({ name, folder }) => [name, folder])).toEqual([
      ['a.txt', false],
      ['empty', true],
      ['log', true],
    ])
    await files.write('_doc/log/a.log', 'anew')
    expect(await files.readText('/data/doc/log/a.log')).toBe('anew')
  })

  it('copies, moves and removes whole folders', async () => {
    const files = await freshFiles()
    await files.write('_doc/a/b/c.txt', 'c')
    await files.write('_downloads/x/old.txt', 'old')
    // A copy replaces the target folder rather than merging with it, so `old.txt` has to vanish.
    await files.copy('_doc/a', '_downloads/x')
    expect(await files.readText('_downloads/x/b/c.txt')).toBe('c')
    expect(files.exists('_downloads/x/old.txt')).toBe(false)
    await files.move('_doc/a/b/c.txt', '_doc/new/d.txt')
    expect(files.exists('_doc/a/b/c.txt')).toBe(false)
    expect(await files.readText('_doc/new/d.txt')).toBe('c')
    await files.remove('_downloads/x')
    expect(files.list('_downloads')).toEqual([])
    expect(await refusal(() => files.read('_downloads/x/b/c.txt'))).toContain("doesn't exist")
  })

  it('looks again when the person comes back to the app', async () => {
    const disk = browserDisk()
    const files = new Files(disk, browserOutlets)
    await files.write('_documents/own.txt', 'a')
    // Writing to the disk directly bypasses the catalogue, whose index doesn't know the file until
    // the next refresh.
    await disk.write('_documents/foreign.txt', new Blob(['b']), false)
    expect(files.exists('_documents/foreign.txt')).toBe(false)
    document.dispatchEvent(new Event('visibilitychange'))
    await vi.waitFor(() => expect(files.exists('_documents/foreign.txt')).toBe(true))
    expect(files.list('_documents').map(({ name }) => name)).toEqual(['foreign.txt', 'own.txt'])
    expect(files.list('_doc')).toEqual([])
  })

  it('refuses what would lose files, and leaves them as they were', async () => {
    const files = await freshFiles()
    await files.write('_doc/a/b.txt', 'b')
    // `_doc/a/..` normalises to the root `_doc`. A file can't replace the folder that holds it, as
    // the source would go too. Each check fails before the disk is touched, so the cases can share
    // the same files.
    const refused: [() => unknown, string][] = [
      [() => files.remove('_doc'), 'stays'],
      [() => files.remove('_doc/a/..'), 'stays'],
      [() => files.move('_doc', '_downloads/doc'), 'stays'],
      [() => files.copy('_doc/a', '_doc/a/c'), 'into itself'],
      [() => files.copy('_doc/a/b.txt', '_doc/a'), "can't give way"],
      [() => files.copy('_doc/gone.txt', '_doc/a/b.txt'), "doesn't exist"],
      [() => files.write('_doc/a', 'text'), 'is a folder'],
      [() => files.write('_doc/a/b.txt/c.txt', 'text'), 'is a file'],
      [() => files.write('_www/index.html', 'text'), 'read only'],
    ]
    for (const [work, reason] of refused) expect(await refusal(work)).toContain(reason)
    // Both spellings resolve to the same path, so `copy` returns before replacing anything.
    expect((await files.copy('_doc/a/b.txt', '/data/doc/a/b.txt')).size).toBe(1)
    expect(await files.readText('_doc/a/b.txt')).toBe('b')
  })

  it('gives addresses that keep the name', async () => {
    const files = await freshFiles()
    await files.write('_doc/照片.jpg', 'one')
    const first = files.localUrl('_doc/照片.jpg')
    expect(first).toMatch(/^blob:.+#\/照片\.jpg$/)
    expect(files.localUrl('_doc/照片.jpg')).toBe(first)
    expect(files.resolve(first)).toBe('_doc/照片.jpg')
    expect(files.absolute(first)).toBe('/data/doc/照片.jpg')
    await files.write('_doc/照片.jpg', 'two')
    // Each write gets a new time, even within the same millisecond, so the cached address no
    // longer fits.
    expect(files.localUrl('_doc/照片.jpg')).not.toBe(first)
    await files.remove('_doc/照片.jpg')
    expect(files.localUrl('_doc/照片.jpg')).toBe('')
    expect(files.address(new Blob(['a']), 'a/b,c.png')).toMatch(/#\/a_b_c\.png$/)
  })

  it('digests long files in pieces', async () => {
    const files = await freshFiles()
    expect(await files.digest(new Blob(['abc']))).toBe('900150983cd24fb0d6963f7d28e17f72')
    expect(await files.digest(new Blob(['abc']), 'sha1')).toBe('a9993e364706816aba3e25717850c26c9cd0d89d')
    // These 7,000,000 bytes exceed one slice of 4,194,304, so the hasher is fed twice and must
    // still match Node's digest of the whole.
    const text = 'torvane'.repeat(1_000_000)
    expect(await files.digest(new Blob([text]))).toBe(createHash('md5').update(text).digest('hex'))
  })

  it('says so when the browser shares no files', async () => {
    const files = await freshFiles()
    await files.write('_doc/a.txt', 'a')
    // `share` reads the file first, then fails at `canShare`, where a missing method also counts
    // as a no.
    expect(await refusal(() => files.share('_doc/a.txt'))).toContain('shares no files')
  })
})
