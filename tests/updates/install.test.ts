/*
 * Runs one long life of an installed program, once as Windows and once as macOS, on machines that
 * share one publisher and its cloud. First it collects reasons that put an update off, and removes
 * each before the next. Then the update is let through three times: it is rolled back, fails
 * altogether, and at last completes. After each of these `outcome()` has to come first, since it
 * connects `program` to the process that runs then; `state()` can compare version and owner after
 * that.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { openHelper } from '../helper/moves.ts'
import { openPosters, poster } from '../posters/moves.ts'
import { filmed } from '../support/films.ts'
import { patient } from '../support/journey.ts'
import { openStep, press } from '../support/moves.ts'
import { createPublisher } from './installed/machine.ts'

const COPY = '写了一下午的文案'

let publisher: Awaited<ReturnType<typeof createPublisher>>
beforeAll(async () => {
  publisher = await createPublisher()
})
afterAll(() => publisher.close())

const systems = ['win32', 'darwin'] as const

test.each(systems)('%s: whatever an update comes to, work and sign-in stay', patient, async system => {
  const machine = await publisher.install(system)
  // Registered right after the installation, so that the machine's processes are also killed when
  // a later assertion fails.
  onTestFinished(machine.stop)
  const { program, stages, helpers, publish, outcome } = machine
  await program.signIn()
  const owner = await program.owner()
  const state = async () => ({ version: await program.call('getAppVersion'), owner: await program.owner() })
  // A function, so that it goes through `program.page` anew after `outcome()` has connected to a
  // restarted program.
  const copy = () => program.page.getByRole('textbox', { name: '文案内容' })
  await openStep(program, '文案确认')

  await copy().fill(COPY)

  /** About unsaved work the update has to ask the user. */
  async function isPutOff(sentence: string) {
    await program.dialogs.clickMenu('帮助/检查更新…')
    await press(program, '立即更新')
    const dialog = program.page.getByRole('dialog', { name: '更新暂未完成' })
    await dialog.waitFor()
    expect(await dialog.innerText()).toContain(sentence)
    // An update that was put off may leave neither a helper process nor a staging folder behind.
    // Both go away some time after the dialog appears, hence the polling.
    await expect.poll(() => [...helpers(), ...stages()]).toEqual([])
    expect(await state()).toEqual({ version: '1.0.0', owner })
    await press(program, '关闭')
  }
  // Waits for the program's first automatic check, which would replace the result of the manual one.
  await expect.poll(async () => (await program.call('getUpdateState')).status).toMatch(/error|unavailable/)
  // The start script of 1.1.0 exits at once with 1, so this version can be installed but never
  // runs. It stays published through all the refusals below and is the one that is rolled back in
  // the end.
  publish('1.1.0', { start: 'process.exit(1)' })

  await press(program, '制作走心视频')
  await program.page.getByLabel('选择原始视频').setInputFiles(await filmed(program, '门店.mp4', 'blue', 12))
  // The delay has no duration: the upload hangs until `uploading.end()`, and `met` resolves once
  // the request has arrived. The update is therefore asked for while the upload is certainly under
  // way.
  const uploading = publisher.cloud.order({ do: 'delay', method: 'POST', path: '/v1/assets' })
  await press(program, '生成视频')
  await uploading.met
  await isPutOff('走心视频的素材还在上传，视频还没有提交，请稍候，再重新检查更新')
  // Ordered before the upload is let go, since the job request follows it at once. The 402 ends
  // the journey without a running job, which could put off the next updates for another reason.
  publisher.cloud.order({ do: 'answer', when: 'before', status: 402, method: 'POST', path: '/v1/jobs' })
  uploading.end()
  await program.page.getByRole('alert').getByText('设置不变时再次生成，会继续原来的请求').waitFor()

  await openPosters(program, 'moments')
  const shop = poster(program).getByLabel('店铺或商品名')
  await shop.fill('小满面包房')
  await isPutOff('请先下载或清空“海报获客”里的内容，再重新检查更新')
  // Emptying the field removes this reason again; otherwise the next refusal could name the
  // posters instead of the helper.
  await shop.fill('')

  const answer = publisher.cloud.order({ do: 'say', replies: [{ text: '我想想', halt: true }] })
  const helper = await openHelper(program)
  await helper.say('写三句朋友圈')
  await answer.met
  await isPutOff('AI 还在生成内容，请稍候，再重新检查更新')
  answer.end()
  await helper.shown('我想想')

  await program.page.evaluate(() => location.assign('#/my-context'))
  // The name of the system makes the text differ between the two runs, which use the same cloud.
  await program.page.getByRole('region').getByRole('textbox').first().fill(`小满面包房 ${system}`)
  await isPutOff('请先保存“我的资料”里的修改')
  await press(program, '保存')
  // The update is asked for only after the saving is done, or it would be put off once more.
  await program.page.getByText('有尚未保存的修改').waitFor({ state: 'hidden' })
  await program.dialogs.clickMenu('帮助/检查更新…')
  await press(program, '立即更新')
  expect(await outcome()).toMatchObject({ status: 'rolled-back', version: '1.1.0' })
  expect(await state()).toEqual({ version: '1.0.0', owner })

  // The cloud can't be reached when the old version is restored.
  publish('1.1.1', { start: 'process.exit(1)' })
  // With `times: 'all'` the requests for the account stay lost until `down.end()`. That is also
  // registered for the end of the test, because the next system uses the same cloud.
  const down = publisher.cloud.order({ do: 'lose', when: 'before', path: '/v1/me', times: 'all' })
  onTestFinished(down.end)
  await program.dialogs.clickMenu('帮助/检查更新…')
  await press(program, '立即更新')
  expect(await outcome()).toMatchObject({ status: 'failed', reason: 'ROLLBACK_OR_STARTUP_FAILED' })
  down.end()
  // Outside Windows the session isn't stored, so the user has to sign in again.
  await program.signIn()
  expect(await state()).toEqual({ version: '1.0.0', owner })
  // What the failed update left beside the program is remembered here; the successful update below
  // may neither add to it nor clear it away.
  const kept = stages()

  // A gateway answers the new version's first question for the account.
  publish('1.2.0', { busy: 2 })
  publisher.cloud.order({ do: 'answer', when: 'before', status: 503, body: '<html>Maintenance</html>', path: '/v1/me' })
  await program.dialogs.clickMenu('帮助/检查更新…')
  await press(program, '立即更新')
  // As Windows, `busy: 2` makes the installer's first two runs exit with 2, since 0 and 1 earlier
  // runs are both below 2; the third can unpack. As macOS no installer runs, so the number has no
  // effect there.
  expect(await outcome()).toMatchObject({ status: 'completed', version: '1.2.0' })
  expect(await state()).toEqual({ version: '1.2.0', owner })
  expect(stages()).toEqual(kept)
  const known = join(machine.place, 'known')
  // A real token is put into a file on purpose: if the search finds exactly this file, it works,
  // and the updates left no token elsewhere. The sign-in has to come before `leaks()`, which reads
  // the known sessions when it is called.
  writeFileSync(known, publisher.cloud.signIn('13800000002').access_token)
  expect(machine.leaks()).toEqual([known])
  await openStep(program, '文案确认')
  // The text was typed in 1.0.0 and never saved by hand, and has now outlived a rollback, a failed
  // update and a completed one.
  expect(await copy().inputValue()).toBe(COPY)
})
