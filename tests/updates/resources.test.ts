/*
 * Follows releases of the interface in a running program: one that is good, then a foreign one,
 * one that doesn't start and one that is damaged on disk. A release is published, `check` fetches
 * it, and it shows from the next start on, so the tests compare the page before and after a
 * restart. The state that the program reports can therefore be ahead of the page. Typed text has
 * to survive every change of interface.
 */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { patient } from '../support/journey.ts'
import { button, openStep, said } from '../support/moves.ts'
import { createReleaseKey } from '../support/releases.ts'
import { startRemote } from './interface.ts'

const COPY = '写了一下午的文案'
/**
 * A button label that has to occur in the shipped scripts, since `withText` finds the files to
 * change by it.
 */
const TEXT = '不满意，重新生成'

async function setUp() {
  const remote = await startRemote()
  onTestFinished(remote.stop)
  const { program } = remote
  return {
    ...remote,
    copy: () => program.page.getByRole('textbox', { name: '文案内容' }),
    /** Waits for the button whose label the releases change. */
    shows: (text: string) => button(program, text).waitFor(),
  }
}

test('a new interface arrives by itself, runs from the next start on, and can be left again', patient, async () => {
  const { program, withText, publish, check, copy, shows } = await setUp()
  await openStep(program, '文案确认')
  await copy().fill(COPY)
  const { entries, changed } = await withText(TEXT, '再写一篇')
  publish('second', entries)
  // With 40 files of which 2 contain the label, 2 are downloaded and 38 reused.
  const transfer = { downloadedFiles: changed, reusedFiles: entries.length - changed }
  expect(await check()).toMatchObject({ status: 'ready', transfer })
  // The release is ready, yet the running page keeps its old label: nothing changes under the
  // user's hands.
  await shows(TEXT)

  await program.restart()
  await openStep(program, '文案确认')
  await shows('再写一篇')
  expect(await copy().inputValue()).toBe(COPY)

  await program.dialogs.clickMenu('帮助/恢复内置界面')
  await expect.poll(() => program.call('webResourceState')).toMatchObject({ active: 'builtin' })
  // The state already says `builtin`, but the page still comes from the release until the restart.
  await shows('再写一篇')
  await program.restart()
  await openStep(program, '文案确认')
  await shows(TEXT)
  expect(await copy().inputValue()).toBe(COPY)
})

/** A minimal interface that only shows this text. */
const saying = (text: string) => {
  const page = '<!doctype html><title>x</title><div id="root"></div><script type="module" src="start.js"></script>'
  // `root` is the element with this id, which browsers offer as a global variable; a module script
  // runs after the page is parsed, so it exists by then. The last call reports to the program that
  // the interface has started.
  const script = `root.innerHTML = '<p>${text}</p>'
dovrelDesktop.webResourceInfo().then(dovrelDesktop.webResourceReady)`
  return [
    { path: 'index.html', bytes: Buffer.from(page) },
    { path: 'start.js', bytes: Buffer.from(script) },
  ]
}

test('the user sees no release that is foreign or does not start, and a damaged one is left', patient, async () => {
  const { program, publish, check, shows } = await setUp()
  publish('foreign', saying('外来的界面'), createReleaseKey())
  await expect(check()).rejects.toThrow('INVALID_SIGNATURE')
  publish('sound', saying('完好的界面'))
  await check()
  // Without its second file the page has no script, so nothing reports the start and the trial
  // runs into its timeout.
  publish('blank', saying('').slice(0, 1))
  // Not awaited yet: the steps below have to run while the trial is going on. Attaching the
  // expectation now also means that the rejection is handled whenever it comes.
  const tried = expect(check()).rejects.toThrow('RESOURCE_TRIAL_TIMEOUT')
  await openStep(program, '文案确认')
  await shows(TEXT)
  await tried
  // `sound` is active although the page still shows the shipped interface, because there was no
  // restart since it arrived.
  expect(await program.call('webResourceState')).toMatchObject({ active: 'sound', quarantined: ['blank'] })

  publish('newest', saying('最新的界面'))
  await check()
  // A line break changes nothing in what the script does, but its bytes no longer match the
  // release.
  appendFileSync(join(program.userData, 'web-resources/epoch-1/revisions/newest/start.js'), '\n')
  await program.restart()
  await program.restart()
  await said(program, '完好的界面')
})
