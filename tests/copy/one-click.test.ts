/*
 * Orders a whole video from one dialog and checks that interruptions neither lose the run nor
 * charge a step twice. The journeys lose answers, kill the program or fail a step, and then go on
 * with the same run; the last one checks what the dialog refuses and remembers. The cloud is the
 * measure: `orders` gives the job requests that reached it, `jobsByKind` the jobs it made and
 * `chargesByKind` what was paid. Voice comes before avatar and avatar before effects, so holding
 * the voice leaves time to arrange what happens to the avatar's order.
 */
import { expect } from 'vitest'
import { button, generateFilm, goTo, hurryPage, press, said, script } from '../packaging/moves.ts'
import { hurriedJourney as journey, patient } from '../support/journey-shared.ts'
import { addSample } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const select = ({ page }: RunningProgram, name: string) => page.getByRole('combobox', { name, exact: true })
const offered = (program: RunningProgram, name: string) => select(program, name).getByRole('option').allTextContents()
/**
 * Gives the attribute's text, so callers compare with 'true' and not with a boolean.
 */
const isChosen = (program: RunningProgram, name: string) => button(program, name).getAttribute('aria-pressed')
/**
 * Bodies in order of arrival. A repeated request is listed again, even where the cloud makes no
 * second job of it.
 */
const orders = ({ cloud }: RunningProgram) =>
  cloud.requests.filter(({ method, path }) => method === 'POST' && path === '/v1/jobs').map(({ body }) => body)

async function openDialog(program: RunningProgram) {
  await press(program, '更多文案操作')
  await program.page.getByRole('menuitem', { name: '文案一键产出视频' }).click()
}

/** Opens "文案确认" for a user with one voice and one filmed person. */
async function arrive(program: RunningProgram) {
  await hurryPage(program)
  // The samples have to exist before the dialog opens: `prepareVideo` picks them by these names,
  // and orders refer to them by the returned ids.
  const voiceId = await addSample(program, 'voice', 'voice.wav', '老板娘')
  const avatarId = await addSample(program, 'avatar', 'talk.mp4', '店门口')
  await goTo(program, '数字人视频')
  await program.page.waitForURL(/#\/industry/)
  await goTo(program, '文案确认')
  return { voiceId, avatarId }
}

async function prepareVideo(program: RunningProgram) {
  await program.page.getByRole('textbox', { name: '文案内容' }).fill(script)
  await openDialog(program)
  await select(program, '选择声音').selectOption({ label: '老板娘' })
  await select(program, '选择数字人形象').selectOption({ label: '店门口' })
}

journey('a one-click video outlives a cut network and a power cut, paid for once', patient, async ({ program }) => {
  const { cloud } = program
  // A function, so that each try of a poll reads the counts anew.
  const jobs = () => cloud.counts.jobsByKind
  await arrive(program)
  await prepareVideo(program)
  const speaking = cloud.order({ do: 'hold-jobs', kind: 'voice', stage: 'queued' })
  await press(program, '确认并开始生成')
  await expect.poll(jobs).toEqual({ voice: 1 })

  // `after` lets the cloud make the job and drops its answer alone. To the program this looks the
  // same as a request that didn't arrive.
  const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
  speaking.end()
  await lost.met
  // Placed after the loss has happened. Earlier, it would have kept the avatar's order from
  // reaching the cloud at all.
  const cut = cloud.order({ do: 'lose', when: 'before', path: '/v1/*', times: 'all' })
  await said(program, '任务提交结果尚未确认，重新打开一键配置可继续核对同一请求')
  await program.kill({ browser: true })
  // The avatar's job exists, though the program was killed before it learned of it. Ordering it
  // blindly after the start would make a second one.
  expect(jobs()).toEqual({ voice: 1, avatar: 1 })

  cut.end()
  // From here on nothing is pressed: the restarted program has to take up the run and finish it by
  // itself.
  await program.startAgain()
  await hurryPage(program)
  await program.page
    .getByText('视频生成完成，可在我的作品中查看视频和封面', { exact: true })
    .waitFor({ timeout: 120_000 })
  expect(new URL(program.page.url()).hash).toBe('#/publish')
  const once = { voice: 1, avatar: 1, effects: 1, title: 1, cover: 1 }
  expect(cloud.counts.chargesByKind).toEqual(once)
  // The cloud adds three free candidates to the ordered cover.
  expect(jobs()).toEqual({ ...once, cover: 4 })
})

journey('the dialog opens as the run that waits, and confirming goes on with it', patient, async ({ program }) => {
  const { page, cloud } = program
  await arrive(program)
  await addSample(program, 'music', 'music.mp3')
  await prepareVideo(program)
  await press(program, '自定义')
  await page.getByRole('switch', { name: '背景音乐' }).check()
  const speaking = cloud.order({ do: 'hold-jobs', kind: 'voice', stage: 'queued' })
  await press(program, '确认并开始生成')
  await expect.poll(() => cloud.counts.jobsByKind).toEqual({ voice: 1 })
  // With `times: 'all'` the repeated orders lose their answers too, until `lost.end()`.
  const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs', times: 'all' })
  speaking.end()
  await said(program, '任务提交结果尚未确认，重新打开一键配置可继续核对同一请求')
  // The button stays, and sends the same order again under its key.
  const sent = orders(program).length
  await press(program, '一键成片 · 查询本次结果')
  await expect.poll(() => orders(program).length).toBeGreaterThan(sent)
  // The answer to the repeated order is lost as well, so the button has to be offered again.
  await button(program, '一键成片 · 查询本次结果').waitFor()
  lost.end()

  await goTo(program, '文案确认')
  await openDialog(program)
  expect(await isChosen(program, '自定义')).toBe('true')
  // Another mode means another order, which the unfinished run can't serve, so the dialog warns of
  // a new charge. 取消 drops that choice, and the next opening is the waiting run again.
  await press(program, '全自动')
  await said(program, '文案或配置与上次未完成的生成不同，将从头生成并重新计费')
  await press(program, '取消')
  await openDialog(program)
  await said(program, '将继续上次未完成的生成，已提交的步骤不会重复计费')
  await press(program, '确认并开始生成')
  await page.waitForURL(/#\/publish/, { timeout: 120_000 })
  await said(program, '视频生成完成，可在我的作品中查看视频和封面')
  // The avatar was requested more than once and charged once.
  expect(cloud.counts.chargesByKind).toEqual({ voice: 1, avatar: 1, effects: 1, title: 1, cover: 1 })

  await goTo(program, '文案确认')
  await openDialog(program)
  // A finished run no longer binds the dialog: the mode is back at 全自动, and the same text now
  // means a new payment.
  expect(await isChosen(program, '全自动')).toBe('true')
  await said(program, '将从头生成并重新计费')
  expect(await page.getByText('查询本次结果').count()).toBe(0)
  // Nothing that there is would be paid for again with another text.
  await press(program, '取消')
  await page.getByRole('textbox', { name: '文案内容' }).fill('明天有蛋糕。')
  await openDialog(program)
  await button(program, '确认并开始生成').waitFor()
  await expect.poll(() => page.getByText('重新计费').count()).toBe(0)
})

journey('a one-click video whose effects fail goes on from that step, as it was set', patient, async ({ program }) => {
  const { page, cloud } = program
  const { voiceId, avatarId } = await arrive(program)
  await prepareVideo(program)
  await press(program, '高兴')
  await page.getByRole('switch', { name: '剪辑气口' }).uncheck()
  await press(program, '自定义')
  await press(program, '更换')
  await press(program, /^积木风格/)
  await press(program, '确认选择')
  await page.getByRole('switch', { name: '达芬奇调色' }).uncheck()
  // Dooms one effects job; the order is then used up, which lets the second try succeed.
  const doom = cloud.order({ do: 'fail-job', kind: 'effects' })
  await press(program, '确认并开始生成')
  await doom.met
  await said(program, '生成失败，请重试')
  // The failure leaves the user at the step that failed, not back at the text.
  expect(new URL(page.url()).hash).toBe('#/effects')
  await goTo(program, '文案确认')
  await openDialog(program)
  await said(program, '将从上次失败的步骤继续，仍可用的结果不会重复计费')
  await press(program, '取消')
  await goTo(program, '特效包装')

  await generateFilm(program)
  // Four requests in order of arrival: voice, avatar, the effects that failed and the effects
  // tried again.
  const [voice, avatar, failed, again] = orders(program)
  expect(voice).toMatchObject({ reference_id: voiceId, voice_design: { delivery: { emotion: '高兴.wav' } } })
  expect(avatar).toMatchObject({ reference_id: avatarId, trim_pauses: false })
  expect(failed).toMatchObject({ style: 'blocks' })
  // A grade that is switched off is left out of the order, not sent as false.
  expect(failed).not.toHaveProperty('grade')
  // The second try starts from the effects page and not from the dialog, yet has to carry the same
  // style and the same lack of a grade.
  expect(again).toEqual(failed)
  expect(cloud.counts.jobsByKind).toEqual({ voice: 1, avatar: 1, effects: 2 })
  // `toMatchObject` fixes the charges for voice and avatar at one each and says nothing about
  // those for the effects.
  expect(cloud.counts.chargesByKind).toMatchObject({ voice: 1, avatar: 1 })
})

journey('the one-click dialog orders nothing that can’t be made, and keeps what was chosen', async ({ program }) => {
  const { page, cloud } = program
  const { voiceId } = await arrive(program)
  // The tooltip of the menu's button mustn't reappear above the dialog: it would catch Escape.
  await button(program, '更多文案操作').hover()
  await page.locator('.tip').waitFor()
  await button(program, '更多文案操作').press('Enter')
  await page.getByRole('menuitem', { name: '文案一键产出视频' }).press('Enter')
  // Nothing is chosen yet, so there is neither a video to order nor a voice to listen to.
  expect(await button(program, '确认并开始生成').isDisabled()).toBe(true)
  expect(await button(program, '试听').isDisabled()).toBe(true)
  await page.locator('.menu').waitFor({ state: 'detached' })
  await expect.poll(() => page.locator('.tip').count()).toBe(0)
  await page.keyboard.press('Escape')
  // Closing the dialog returns the focus to the button that the keyboard started from.
  await page.locator('[aria-label="更多文案操作"]:focus').waitFor()

  await prepareVideo(program)
  const refusal = { detail: '素材已过期' }
  // Refuses the files of this one voice; the `detail` in the body has to reach the user word for
  // word.
  cloud.order({ do: 'answer', when: 'before', path: `/v1/assets/${voiceId}/*`, status: 410, body: refusal })
  await press(program, '试听')
  await said(program, refusal.detail)
  await press(program, '积木风格')
  await press(program, '自定义')
  await press(program, '图片')
  // Nothing but the prompt is left: the user's one avatar is filmed, and 图片 doesn't offer it.
  expect(await offered(program, '选择数字人形象')).toEqual(['请选择数字人形象'])
  await press(program, '确认并开始生成')
  await said(program, '图片数字人请先完成配音，再到数字人页面生成')
  expect(await isChosen(program, '自定义')).toBe('true')
  await press(program, '视频')
  expect(await select(program, '选择数字人形象').inputValue()).toBe('')
  await press(program, '取消')

  // After 取消 the mode is back at 全自动, while the style and the voice are kept.
  await openDialog(program)
  expect([await isChosen(program, '全自动'), await isChosen(program, '积木风格')]).toEqual(['true', 'true'])
  expect(await select(program, '选择声音').inputValue()).toBe(voiceId)
  // The refused confirmation is included: the whole journey has made no job.
  expect(cloud.counts.jobsByKind).toEqual({})
})
