/*
 * Builds a portrait service for tests in a temporary folder, with a small Node program in place of
 * the Python scripts and plain functions in place of dialogs, account and cloud. The service
 * starts real processes through a launcher script, and the config of each request tells the
 * program how to behave. The returned objects are the ones that the fakes read and fill, so a test
 * can change them between calls and look at what arrived. When the test has finished, the service
 * is reset and the folder is deleted.
 */
import { mkdtempSync } from 'node:fs'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { MediaTicket } from '#common/cloud/exchange.ts'
import { createPortrait, type PortraitOptions } from './index.ts'

/** A fake of the portrait scripts. `config.do` selects its answer or its failure. */
const scripts = `
import { readFileSync, writeFileSync } from 'node:fs'
import { createInterface } from 'node:readline'
const [, , , , mode, file] = process.argv
const say = message => process.stdout.write(JSON.stringify(message) + '\\n')
const work = (mode, file) => {
  const { target, config } = JSON.parse(readFileSync(file, 'utf8'))
  const [first, second] = mode === 'render' ? [target] : ['original', 'after'].map(name => target + '-' + name + (mode === 'clip' ? '.mp4' : '.png'))
  if (config.do === 'hang') return say({ event: 'progress', remaining: 12 })
  if (config.do === 'die') { process.stderr.write('first\\nout of memory\\n'); process.exit(1) }
  if (config.do === 'lie') return process.stdout.write('no JSON\\n')
  if (config.do === 'flood') return process.stdout.write('x'.repeat(200000))
  if (config.do === 'refuse') return say({ event: 'error', message: '没有找到人脸' })
  if (config.do === 'silent') return
  for (const name of [first, second]) if (name) writeFileSync(name, config.do === 'huge' ? Buffer.alloc(12000001) : mode + ' ' + JSON.stringify(config))
  say({ event: 'done', processing_seconds: 0.1, total_frames: 100 })
}
if (mode === 'serve') createInterface({ input: process.stdin }).on('line', line => { const { mode, request } = JSON.parse(line); work(mode, request) })
else { work(mode, file); if (JSON.parse(readFileSync(file, 'utf8')).config.do === 'hang') setInterval(() => {}, 1000) }
`

/**
 * The changes are spread last, so a test can replace any single option, such as readMedia.
 */
export async function portraitFixture(changes: Partial<PortraitOptions> = {}) {
  const home = mkdtempSync(join(tmpdir(), 'morvia-portrait-'))
  const siteRoot = join(home, 'site')
  // The runtime check looks for this folder and refuses to work without it.
  await mkdir(join(siteRoot, 'mediapipe'), { recursive: true })
  await writeFile(join(siteRoot, 'scripts.mjs'), scripts)
  // Runs the program with the Node that runs the tests. The arguments '-u', the cli path, the mode
  // and the file are handed through, which is why the program skips four entries of argv before it
  // reads the mode.
  const start = `#!/bin/sh\nexec "${process.execPath}" "${join(siteRoot, 'scripts.mjs')}" "$@"\n`
  // Without the executable bits the launcher couldn't be started.
  await writeFile(join(siteRoot, 'morvia-python3'), start, { mode: 0o755 })
  const film = join(home, 'shop.mp4')
  await writeFile(film, 'a film')

  const account = { id: 'a'.repeat(32), generation: 1 }
  // Read when a dialog opens, so a test sets the next answer by assigning to it.
  const answers = { open: [film] as string[], save: join(home, 'out.mp4') as string | null }
  const uploads: { name: string; bytes?: Uint8Array }[] = []
  const saved: string[] = []
  const portrait = createPortrait({
    shell: {
      folders: { userData: home, downloads: home, appData: home, home, temp: home },
      openDialog: async () => answers.open,
      saveDialog: async () => answers.save,
    },
    window: () => null,
    // Builds the snapshot from the account on each call. Raising account.generation therefore acts
    // like a new session at once.
    snapshot: () => ({ generation: account.generation, user: { id: account.id } }),
    root: home,
    pythonRoot: home,
    siteRoot,
    onSaved: path => void saved.push(path),
    media: async id => ({ asset: { id, kind: 'video', name: '口播' }, url: 'film' }) as MediaTicket,
    readMedia: async () => new TextEncoder().encode('cloud film'),
    upload: async input => {
      uploads.push(input)
      return { id: 'f'.repeat(32) }
    },
    ...changes,
  })
  onTestFinished(async () => {
    // Comes before the deletion, so that processes are stopped before the folder they work in goes
    // away.
    await portrait.reset()
    await rm(home, { recursive: true, force: true })
  })
  // The folder doesn't exist until something was put in it, and this counts as empty.
  const workFolders = () => readdir(join(home, 'portrait-work')).catch(() => [])
  return { portrait, account, answers, uploads, saved, home, film, workFolders }
}
