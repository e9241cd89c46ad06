/*
 * Checks what the rules of `policy.ts` accept and refuse: who may call, what may go fullscreen,
 * and which names, dialog options, data URLs and download addresses pass. The functions are called
 * directly, and pages and windows are bare literals with just the fields that are read. The trust
 * checks answer with a boolean. The others return a normalised value, which is compared exactly,
 * or throw a sentence, which tells which condition refused the input.
 */
import { describe, expect, test } from 'vitest'
import type { Ask, Page, Window } from '#platform/shell/index.ts'
import {
  allowRendererFullscreen,
  decodeMedia,
  downloadHosts,
  downloadURL,
  fileOptions,
  isTrustedSender,
  saveName,
  suggestedName,
  withoutFragment,
} from './policy.ts'

describe('trust', () => {
  const entry = 'file:///program/ui/index.html'
  const isTrusted = (address: string) => withoutFragment(address) === entry
  const page = { url: `${entry}#/home` } as Page
  const window = { page, closed: false } as Window
  // The fragment differs from the page's (`#/works` against `#/home`), so the accepted row also
  // proves that moving within the interface between asking and checking does no harm.
  const call = { page, mainFrame: true, url: `${entry}#/works` }
  const ask: Ask = { ...call, name: 'fullscreen' }
  const elsewhere = 'file:///program/ui/other.html'

  // Each row after the first breaks one condition and goes through both checks. Another page at
  // the same address is refused because pages are compared by identity, not by URL.
  test.each([
    ['the interface, whatever its fragment', {}, window, true],
    ['another file', { url: elsewhere }, window, false],
    ['no address at all', { url: 'nonsense' }, window, false],
    ['a frame in the page', { mainFrame: false }, window, false],
    ['another page at the same address', { page: { url: entry } as Page }, window, false],
    ['a closed window', {}, { page, closed: true } as Window, false],
    ['no window', {}, null, false],
  ])('%s', (_, changes, mainWindow, expected) => {
    expect(isTrustedSender({ ...call, ...changes }, mainWindow, isTrusted)).toBe(expected)
    expect(allowRendererFullscreen({ ...ask, ...changes }, mainWindow, isTrusted)).toBe(expected)
  })

  test('fullscreen is the only permission, and only while the page still shows what asked', () => {
    expect(allowRendererFullscreen({ ...ask, name: 'media' }, window, isTrusted)).toBe(false)
    // The window holds this very page, so the main frame check passes, and the asking URL is still
    // the interface's. Only the comparison with what the page shows now can refuse.
    const leftPage = { url: elsewhere } as Page
    const left = { page: leftPage, closed: false } as Window
    expect(allowRendererFullscreen({ ...ask, page: leftPage }, left, isTrusted)).toBe(false)
  })
})

describe('file names', () => {
  // Edge cases that must survive: outer spaces, dots beyond `..`, exactly 200 characters, and the
  // invisible joiners and tags that emoji and Persian words need.
  test.each(['封面.png', ' a ', '...', 'x'.repeat(200), 'קבלה 7.pdf', 'فاتورة ١٢.xlsx', '👨‍👩‍👧 می‌روم ❤️‍🔥 🏴󠁧󠁢󠁥󠁮󠁧󠁿.jpg'])(
    '%j is proposed unchanged',
    name => {
      expect(suggestedName(name)).toBe(name)
    },
  )
  test.each([
    ['报价单\u202efdp.exe', '报价单fdp.exe'],
    ['\u2067\u061cexe\u200f.\u2069txt', 'exe.txt'],
    [`报价单.pdf${' \u3000\u200b\u00a0\u3164'.repeat(60)}.exe`, '报价单.pdf .exe'],
  ])('%j is proposed by its true ending: %s', (name, proposed) => {
    expect(suggestedName(name)).toBe(proposed)
  })
  test.each([undefined, '', '  ', '\u202e', '.', '..', 'a/b', 'a\\b', 'a:b', 'a\nb', 'x'.repeat(201)])(
    '%j is refused',
    name => {
      expect(() => suggestedName(name)).toThrow('文件名无效')
    },
  )
  test('a result keeps its own name only with its id', () => {
    const input = { suggestedName: 'a.mp4', useSuggestedName: true }
    expect(saveName({ ...input, artifactId: 'a'.repeat(32) })).toBe('a.mp4')
    expect(() => saveName(input)).toThrow('成果文件编号无效')
    // The id is missing here too, but the type of the flag is checked first and decides the
    // sentence.
    expect(() => saveName({ ...input, useSuggestedName: 'yes' as never })).toThrow('文件名参数无效')
  })
})

describe('open dialog', () => {
  test.each([
    [undefined, { multiple: false, filters: [] }],
    [
      { multiple: true, accept: [] },
      { multiple: true, filters: [] },
    ],
    [{ accept: ['.mp4', 'MOV'] }, { multiple: false, filters: [{ name: '可用文件', extensions: ['mp4', 'MOV'] }] }],
  ])('%j is accepted', (value, expected) => {
    expect(fileOptions(value)).toEqual(expected)
  })
  // A pattern allows one leading dot, hence `..mp4` fails; 21 entries are one above the limit.
  test.each([
    [[], '文件选择参数无效'],
    [{ multiple: 1 }, '文件选择参数无效'],
    [{ accept: 'mp4' }, '文件类型无效'],
    [{ accept: ['..mp4'] }, '文件类型无效'],
    [{ accept: Array(21).fill('mp4') }, '文件类型无效'],
  ])('%j is refused', (value, sentence) => {
    expect(() => fileOptions(value)).toThrow(sentence)
  })
})

describe('data addresses', () => {
  test.each(['data:image/png', 'DATA:IMAGE/PNG', 'data:audio/x-wav', 'data:video/mp4'])('%s is accepted', head => {
    expect(decodeMedia(`${head};base64,aGk=`).toString()).toBe('hi')
  })
  // `Buffer.from` would decode malformed Base64 without an error, so it has to be refused
  // beforehand. In `a===` only two signs are taken off as padding, and the third is then an
  // invalid character.
  test.each([
    'data:image/gif;base64,aGk=',
    'data:application/pdf;base64,aGk=',
    'data:image/png,aGk=',
    'data:image/png;base64,',
    'data:image/png;base64,aGk',
    'data:image/png;base64,a===',
    'data:image/png;base64,aG-_',
    'data:image/png;base64,aG=k',
  ])('%s is refused', value => {
    expect(() => decodeMedia(value)).toThrow('仅接受有效的音频、视频或图片')
  })
})

describe('download addresses', () => {
  const development = 'http://127.0.0.1:4100'
  // Blank entries are dropped and names are trimmed, but their case is kept. The hostname of a
  // parsed URL is in lower case, so `Capital.example` matches nothing.
  const allowed = downloadHosts(' cdn.example , , Capital.example', {
    apiOrigin: development,
    developmentOrigin: development,
  })
  test.each([
    ['https://cdn.example:443/a.mp4?x=1', 'https://cdn.example/a.mp4?x=1'],
    ['https://media.morvia.example/a', 'https://media.morvia.example/a'],
    ['https://www.morvia.example/a', 'https://www.morvia.example/a'],
    [`${development}/media/a`, `${development}/media/a`],
  ])('%s is allowed', (value, expected) => {
    expect(downloadURL(value, allowed)).toBe(expected)
  })
  test.each([
    'http://cdn.example/a',
    'https://cdn.example:8443/a',
    'https://user@cdn.example/a',
    'https://sub.cdn.example/a',
    'https://capital.example/a',
    'http://127.0.0.1:4101/a',
  ])('%s is refused', value => {
    expect(() => downloadURL(value, allowed)).toThrow('该素材来源尚未配置')
  })
})
