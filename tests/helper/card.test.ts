/*
 * Has `runCardScript` draw cards from request objects, then compares the code and text it returns,
 * and the PNG it wrote, with what is expected. Two folders below one temporary root are shared by
 * the tests: `work` holds requests, photos and cards, `temporary` is handed to the renderer and
 * must be empty after a card is drawn. `render` stands between the tests and the script and
 * repeats runs that came too late. The last group draws nothing: it checks `findBrowser` with an
 * environment from `launchEnvironment`.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { launchEnvironment } from '#main/helper/runtime.ts'
import { findBrowser } from '#platform/shell/systems/browsers.js'
import { runCardScript } from './card-script.ts'

const root = mkdtempSync(join(tmpdir(), 'cards-'))
const [work, temporary] = ['work', 'temporary'].map(name => join(root, name)) as [string, string]
for (const folder of [work, temporary]) mkdirSync(folder)
// The link lies in `work` but leads to its parent, so `outside/card.png` looks like a path in the
// task's folder and resolves to one beyond it.
symlinkSync(root, join(work, 'outside'))
afterAll(() => rmSync(root, { recursive: true, force: true }))

/** Retries timeouts: the renderer gives up after half a minute, which a busy machine may need to start the browser. */
async function render(name: string, request: object) {
  for (let attempt = 1; ; attempt++) {
    const result = await runCardScript(join(work, `${name}.json`), request, temporary)
    const isLate = ['本地排版超时', '本地出图失败'].includes(result.said)
    // Other outcomes, refusals included, are returned at once. The fourth attempt's result is
    // returned even if it is late again.
    if (!isLate || attempt === 4) return result
    // What an aborted run left would otherwise fail the later check that the folder is empty.
    for (const left of readdirSync(temporary)) rmSync(join(temporary, left), { recursive: true, force: true })
  }
}

/** Width and height from the PNG's header. */
const sizeOf = (path: string) => {
  // A PNG has 8 bytes of signature, then 4 of length and 4 of type, so the width starts at byte 16
  // and the height at byte 20.
  const bytes = readFileSync(path)
  return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
}

test('a card with a photo of 5 MB has its exact size, and the renderer leaves nothing else', async () => {
  const photo = join(work, 'photo.jpg')
  // Bytes behind the picture's end are ignored.
  const picture = readFileSync(join(import.meta.dirname, '../../platform/cloud/samples/photo.jpg'))
  writeFileSync(photo, Buffer.concat([picture, Buffer.alloc(5_000_000)]))
  const outputPath = join(work, 'card.png')
  const { code, said } = await render('card', {
    title: '今早摘的桃',
    price: '39 元/盒',
    layout: 'portrait',
    imagePath: photo,
    outputPath,
  })
  expect([code, JSON.parse(said)]).toEqual([
    0,
    { path: outputPath, width: 1080, height: 1440, bytes: readFileSync(outputPath).length, local: true },
  ])
  expect(sizeOf(outputPath)).toEqual([1080, 1440])
  expect(readdirSync(temporary)).toEqual([])
})

test.each([
  ['taken.png', {}, /EEXIST/],
  ['outside/card.png', {}, /^输出必须位于任务目录内$/],
  ['long.png', { subtitle: '⸻'.repeat(80) }, /^文案过长，请缩短后重新出图（subtitle）$/],
])('%s isn’t written, and the reason is told', async (name, more, reason) => {
  writeFileSync(join(work, 'taken.png'), 'kept')
  const { code, said } = await render('refused', { title: '桃', outputPath: join(work, name), ...more })
  expect([code, said]).toEqual([1, expect.stringMatching(reason)])
  expect(readFileSync(join(work, 'taken.png'), 'utf8')).toBe('kept')
})

test.each([
  ['ProgramFiles', 'C:\\Program Files', 'Google\\Chrome\\Application\\chrome.exe'],
  ['ProgramFiles(x86)', 'C:\\Program Files (x86)', 'Microsoft\\Edge\\Application\\msedge.exe'],
  ['LOCALAPPDATA', 'C:\\Users\\李\\AppData\\Local', 'Google\\Chrome\\Application\\chrome.exe'],
])('on Windows the renderer finds a browser below %s', (name, folder, program) => {
  const runtime = { root: 'C:\\runtime', desktop: 'C:\\program.exe', entry: null }
  const environment = launchEnvironment('C:\\home', runtime, { [name]: folder })
  const browser = `${folder}\\${program}`
  expect(findBrowser({ platform: 'win32', environment, exists: path => path === browser })).toBe(browser)
})
