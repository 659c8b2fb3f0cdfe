/*
 * Tests how paths and addresses are recognised, completed with a host and taken apart. The tables
 * pair an input with its exact result, and many rows differ in one detail only, such as a slash, a
 * scheme or letter case, to mark where a rule begins and ends. The last two tests cover long input
 * and odd values across the whole module.
 */
import { describe, expect, it } from 'vitest'
import { failuresOf } from '../odd-input.fixture'
import * as paths from './paths'

/**
 * The namespace import stays available as well, since the last test needs the module as a whole.
 */
const { getAutoUrl, getFileName, getImagepath, isLocalPath, isUrl } = paths

describe('isLocalPath', () => {
  it.each([
    '/static/audio/tixing.mp3',
    '/uni_modules/a/b.png',
    '_doc/a.png',
    '_downloads/a',
    'file:///x.jpg',
    'FILE:///X.JPG',
    'blob:https://school.example/0f3c#/a.jpg',
    'data:image/png;base64,AAAA',
    'https://localhost/_capacitor_file_/storage/a.jpg',
    'capacitor://localhost/_capacitor_file_/var/a.jpg',
    'http://127.0.0.1:5173/a.jpg',
    'http://192.168.0.7/a.jpg',
  ])('%s is local', (path) => expect(isLocalPath(path)).toBe(true))

  // A packaged folder counts only at the start of a path with its leading slash, so "static/a.png"
  // fails, and so does the same folder on a remote host.
  it.each([
    '',
    null,
    5,
    '/uploads/a.jpg',
    'https://school.example/static/a.jpg',
    'https://localhost/a.jpg',
    'https://school.example/_capacitor_file_/a.jpg',
    'ftp://a/b.txt',
    '/storage/a.jpg',
    'static/a.png',
  ])('%s is not', (path) => expect(isLocalPath(path)).toBe(false))

  it('takes the folders of the caller in place of the packaged ones', () => {
    expect(isLocalPath('/uploads/a.jpg', 'img,uploads')).toBe(true)
    expect(isLocalPath('/static/a.png', ['uploads'])).toBe(false)
  })
})

describe('getAutoUrl', () => {
  // Covers three cases: a host without a closing slash, a host with one, and a last entry without
  // a folder that serves all other paths.
  const rules = 'img#https://i.example|uploads#https://c.example/|https://rest.example'

  // A matching rule removes its folder from the path: "/uploads/x/a.jpg" becomes "/x/a.jpg" on the
  // mapped host. The fallback host keeps the full path. "/uploadsx/" and "s.example2" only share a
  // beginning with a rule or host and must stay unmapped.
  it.each([
    ['/uploads/a.jpg', 'https://s', 'uploads#https://c', 'https://c/a.jpg'],
    ['/uploads/a.jpg', 's.example', '', 'http://s.example/uploads/a.jpg'],
    ['/uploads/a.jpg', 'https://s.example/', '', 'https://s.example/uploads/a.jpg'],
    ['/uploads/x/a.jpg', 'https://s.example', rules, 'https://c.example/x/a.jpg'],
    ['/files/a.jpg', 'https://s.example', rules, 'https://rest.example/files/a.jpg'],
    ['/files/a.jpg', 'https://s.example', 'uploads#https://c.example', 'https://s.example/files/a.jpg'],
    ['/uploadsx/a.jpg', 'https://s.example', 'uploads#https://c.example', 'https://s.example/uploadsx/a.jpg'],
    ['/files/a.jpg', 'https://s.example', 'cdn.example/', 'http://cdn.example/files/a.jpg'],
    ['/files/a.jpg', 'https://s.example', 'uploads#', 'https://s.example/files/a.jpg'],
    ['https://s.example/uploads/a.jpg', 'https://s.example/', rules, 'https://c.example/a.jpg'],
    ['https://s.example2/uploads/a.jpg', 'https://s.example', rules, 'https://s.example2/uploads/a.jpg'],
    ['https://other.example/a.jpg', 'https://s.example', rules, 'https://other.example/a.jpg'],
    ['/static/a.jpg', 'https://s.example', rules, '/static/a.jpg'],
    ['/uploads/a.jpg', '', rules, '/uploads/a.jpg'],
    ['', 'https://s.example', rules, ''],
  ])('%s on %s with "%s" is %s', (path, host, cdn, address) => {
    expect(getAutoUrl(path, host, cdn)).toBe(address)
  })
})

it('getImagepath puts the host in front and passes caches on request', () => {
  expect(getImagepath('/a.jpg', 'https://s')).toBe('https://s/a.jpg')
  expect(getImagepath('/a.jpg')).toBe('/a.jpg')
  // The stamp is the time in milliseconds, which has 13 digits.
  expect(getImagepath('/a.jpg', 'https://s', '', true)).toMatch(/^https:\/\/s\/a\.jpg\?v=\d{13}$/)
  expect(getImagepath('https://s/a.jpg?w=1', '', '', true)).toMatch(/\?w=1&v=\d{13}$/)
  // Local paths are returned before the host and the stamp are added.
  expect(getImagepath('_doc/a.jpg', 'https://s', '', true)).toBe('_doc/a.jpg')
  expect(getImagepath(undefined)).toBe('')
})

// An empty list means a path without a usable extension, and false means no path at all. A dot at
// the start of a name doesn't count, but one at its end gives an empty extension.
it.each([
  ['https://s.example/x/a.tar.gz?v=1', ['https://s.example/x', 'a.tar', 'gz', 'a.tar.gz']],
  ['file:///storage/a/b.PDF', ['file:///storage/a', 'b', 'PDF', 'b.PDF']],
  ['C:\\x\\y.txt', ['C:\\x', 'y', 'txt', 'y.txt']],
  ['b.txt', ['', 'b', 'txt', 'b.txt']],
  ['a/b.', ['a', 'b', '', 'b.']],
  ['blob:https://s.example/0f3c#/照片.jpg', ['blob:https://s.example/0f3c#', '照片', 'jpg', '照片.jpg']],
  ['a/.profile', []],
  ['a.b/c', []],
  ['', false],
  [5, false],
])('getFileName takes %s apart', (path, parts) => {
  expect(getFileName(path)).toEqual(parts)
})

// With an empty kind the answer is a text, "net" or '', instead of a boolean. The kind's letter
// case is ignored.
it.each([
  ['www.school.com/img/a.jpg', 'net', true],
  ['https://www.school.com/page', '', 'net'],
  ['school', '', ''],
  ['look: www.school.com/a.jpg', 'net', false],
  ['../a/b.jpg', 'rel', true],
  ['_doc/b.jpg', 'REL', true],
  ['b.jpg', 'rel', false],
  ['c:\\a.txt', 'abs', true],
  ['file://a/b.txt', 'abs', true],
  ['file:///c:/a/b.txt', 'file', true],
  ['ftp://www.school.com/a.txt', 'ftp', true],
  [7, 'net', false],
])('isUrl of %s as "%s" is %s', (text, kind, result) => {
  expect(isUrl(text, kind)).toBe(result)
})

it('reads a long pasted text at once', () => {
  // The final "!" prevents a match, so a pattern that backtracks over the long word would become
  // very slow here.
  expect(isUrl(`www.school.com/${'a'.repeat(100_000)}!`)).toBe(false)
})

it('never throws, whatever it is given', () => {
  // The spread passes on all exports, so a newly exported function is included without a change
  // here.
  expect(failuresOf({ ...paths })).toEqual([])
})
