import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { patient } from '../support/journey.ts'
import { button, openStep } from '../support/moves.ts'
import { createReleaseKey } from '../support/releases.ts'
import { startRemote } from './interface.ts'

const COPY = '写了一下午的文案'
const TEXT = '不满意，重新生成'

async function setUp() {
  const remote = await startRemote()
  onTestFinished(remote.stop)
  const { program } = remote
  return {
    ...remote,
    copy: () => program.page.getByRole('textbox', { name: '文案内容' }),
    /** The button that the releases of these tests name anew. */
    shows: (text: string) => button(program, text).waitFor(),
  }
}

test('a new interface arrives by itself, runs from the next start on, and can be left again', patient, async () => {
  const { program, withText, publish, check, copy, shows } = await setUp()
  await openStep(program, '文案确认')
  await copy().fill(COPY)
  const { entries, changed } = await withText(TEXT, '再写一篇')
  publish('second', entries)
  const transfer = { downloadedFiles: changed, reusedFiles: entries.length - changed }
  expect(await check()).toMatchObject({ status: 'ready', transfer })
  await shows(TEXT)

  await program.restart()
  await openStep(program, '文案确认')
  await shows('再写一篇')
  expect(await copy().inputValue()).toBe(COPY)

  await program.dialogs.clickMenu('帮助/恢复内置界面')
  await expect.poll(() => program.call('webResourceState')).toMatchObject({ active: 'builtin' })
  await shows('再写一篇')
  await program.restart()
  await openStep(program, '文案确认')
  await shows(TEXT)
  expect(await copy().inputValue()).toBe(COPY)
})

test('the user sees no release that is foreign or does not start, and a damaged one is left', patient, async () => {
  const { program, withText, publish, check, shows } = await setUp()
  const written = async (text: string) =>
    (await withText(TEXT, text)).entries.filter(({ path }) => !/\.(webp|jpg|mp[34])$/.test(path))
  const entries = await written('再写一篇')
  publish('foreign', entries, createReleaseKey())
  await expect(check()).rejects.toThrow('INVALID_SIGNATURE')
  publish('sound', entries)
  await check()
  const blank = { path: 'index.html', bytes: Buffer.from('<!doctype html><title>x</title>') }
  publish('blank', [blank])
  await expect(check()).rejects.toThrow('RESOURCE_TRIAL_TIMEOUT')
  expect(await program.call('webResourceState')).toMatchObject({ active: 'sound', quarantined: ['blank'] })

  const newest = await written('换一篇')
  publish('newest', newest)
  await check()
  const [script = ''] = newest.flatMap(({ path }) => (/^assets\/index-.*\.js$/.test(path) ? path : []))
  appendFileSync(join(program.userData, 'web-resources/epoch-1/revisions/newest', script), '\n')
  await program.restart()
  await program.restart()
  await openStep(program, '文案确认')
  await shows('再写一篇')
})
