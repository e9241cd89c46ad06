/*
 * Takes one filmed clip through the upload to a finished film on the packaging screen. The first
 * journey covers the name, failed orders that are repeated from the list of works, and a title
 * that must survive later films and a remix in the same project. The second covers the clip's own
 * sound, and films that must be found again and not ordered anew. Saved files are checked for
 * colour and sound, and the cloud's charges for what was really ordered.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import type { WorksPage } from '#common/creation/works.ts'
import { mediaFacts } from '#platform/cloud/facts/index.ts'
import { generateFilm, toCover } from '../packaging/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import {
  addMaterials,
  colourAt,
  filmed,
  goTo,
  hurriedJourney,
  hurryPage,
  openTab,
  patient,
  press,
  said,
  savedFilm,
} from './moves.ts'

async function chooseGrade(program: RunningProgram, name: RegExp) {
  await press(program, '更换模板')
  await press(program, name)
  await press(program, '确认选择')
}

/**
 * Ends where the retry leads: the first journey goes on to the cover without any further
 * navigation.
 */
async function retryInWorks(program: RunningProgram) {
  await program.page.getByRole('link', { name: '我的作品' }).click()
  await press(program, '重试')
}

/**
 * Asks the cloud and not the page. It looks at the first work in the list only, and without works
 * the result is empty.
 */
async function filmsOf(program: RunningProgram) {
  const { items } = (await program.call('cloudRequest', { method: 'GET', path: '/v1/works' })) as WorksPage
  return items[0]?.files.filter(({ kind }) => kind === 'video') ?? []
}

hurriedJourney('a filmed video goes on to packaging as it is, without its sound', patient, async ({ program }) => {
  const name = () => program.page.getByRole('textbox', { name: '实拍作品名称' })
  await goTo(program, '实拍剪辑')
  // The caret is still in the field when the program ends.
  for (const [typed, end] of [
    ['周五', program.closeWindow],
    ['周末', undefined],
  ] as const) {
    await name().fill(typed)
    // The first round ends by closing the window, the second in the way that restart has by
    // itself. The names differ, so the first can't pass for the second.
    await program.restart(end)
    await goTo(program, '实拍剪辑')
    await expect.poll(() => name().inputValue()).toBe(typed)
  }

  const { page, cloud } = program
  await hurryPage(program)
  // Pressed without a video, this must explain itself and stay on the screen.
  await press(program, '确认视频，前往特效包装')
  await said(program, '请先选择拍好的视频')

  // The clip is plain red, which lets the saved film be recognised by its colour.
  await page.getByLabel('上传实拍视频').setInputFiles(await filmed(program, '门店.mp4', 'red', 2))
  await page.getByLabel('实拍视频预览').waitFor()
  await page.getByRole('switch', { name: '保留原片声音' }).click()
  await name().fill('周末的门店')
  // Keeps the upload open long enough for its notice to be seen.
  const slow = cloud.order({ do: 'delay', method: 'POST', path: '/v1/assets' })
  await press(program, '确认视频，前往特效包装')
  await said(program, '正在上传…')
  slow.end()
  await page.waitForURL(/effects/)

  // It fails, and is ordered again in the list of works after another grade was chosen.
  cloud.order({ do: 'fail-job', kind: 'effects' })
  await press(program, '生成成片')
  await said(program, '本次生成失败：')
  // The failed order was made with other settings. Choosing a grade now must not disturb its
  // retry.
  await openTab(program, '达芬奇调色')
  await chooseGrade(program, /美食暖调食欲款/)
  await retryInWorks(program)
  await toCover(program).waitFor()
  const film = await savedFilm(program)
  expect(await colourAt(film, 1)).toBe('red')
  expect(await mediaFacts(film)).toMatchObject({ has_audio: false })

  // The name typed on the editing screen has to arrive as the title of the work.
  const works = await program.call('cloudRequest', { method: 'GET', path: '/v1/works?limit=20&offset=0' })
  expect(works).toMatchObject({ items: [{ title: '周末的门店' }] })

  // Opening the remix in the same project doesn't change the single video.
  await toCover(program).click()
  const title = page.getByRole('textbox', { name: /标题与话题/ })
  await page.getByRole('textbox', { name: '描述视频内容' }).fill('周末见')
  await press(program, '生成标题')
  await expect.poll(() => title.inputValue()).toMatch(/^周末见 #/)
  // Kept for two comparisons: after the second film, and after the remix.
  const written = await title.inputValue()

  // The next film fails, and is ordered again after its user has gone back to this one, which stays with its title.
  await goTo(program, '实拍剪辑')
  await press(program, '确认视频，前往特效包装')
  await chooseGrade(program, /达芬奇模版14/)
  cloud.order({ do: 'fail-job', kind: 'effects' })
  // The project already has a film by now, so this order has to be confirmed, unlike the first
  // one.
  await page.getByRole('button', { name: '生成成片' }).last().click()
  await press(program, '确定')
  await said(program, '本次生成失败：')
  // Going back to the first grade brings back its finished film without a new order.
  await chooseGrade(program, /美食暖调食欲款/)
  await toCover(program).waitFor()
  await retryInWorks(program)
  // The retried order adds its film to the same work, beside the first one.
  await expect.poll(async () => (await filmsOf(program)).length, patient).toBe(2)
  await goTo(program, '实拍剪辑')
  await press(program, '确认视频，前往特效包装')
  await toCover(program).click()
  expect(await title.inputValue()).toBe(written)
  await goTo(program, '实拍剪辑')
  await openTab(program, '智能混剪')
  await page.getByLabel('选择口播视频').setInputFiles(join(samples, 'talk.mp4'))
  await said(program, 'talk.mp4')
  await addMaterials(program, [await filmed(program, '柜台.mp4', 'blue', 8)])
  await said(program, '柜台.mp4')
  await press(program, '开始混剪')
  // The remix goes to packaging too, so both kinds of video have used that screen before the
  // single one is opened again.
  await page.getByRole('button', { name: '使用此视频，前往特效包装' }).click()
  await page.waitForURL(/effects/)
  await goTo(program, '实拍剪辑')
  await openTab(program, '单条剪辑')
  // Both locators must match the same element: the tab is there and has the keyboard focus.
  await page.getByRole('tab', { name: '单条剪辑' }).and(page.locator(':focus')).waitFor()
  expect(await page.getByRole('switch', { name: '保留原片声音' }).isChecked()).toBe(false)
  await press(program, '确认视频，前往特效包装')
  await toCover(program).click()
  await expect.poll(() => title.inputValue()).toBe(written)
  // Four effects are the two orders that failed and the retry of each. The remix was taken to
  // packaging, but no film was ordered for it.
  expect(cloud.counts.chargesByKind).toEqual({ effects: 4, title: 1, remix: 1 })
})

// Follows two clips through the packaging. The red one is filmed without its sound, the blue one
// with it, and each later return to the red one must find its film by the same clip and the same
// switch, even after a restart or after the cloud has dropped the upload.
hurriedJourney('every film has the sound that was asked for, and is paid for once', patient, async ({ program }) => {
  const { cloud } = program
  const body = { expected_revision: 0, category: 'sound', value: false }
  await program.call('cloudRequest', { method: 'PUT', path: '/v1/me/default-settings', body })
  const keepSound = () => program.page.getByRole('switch', { name: '保留原片声音' })
  const choose = async (file: string) => program.page.getByLabel('上传实拍视频').setInputFiles(file)

  const shop = await filmed(program, '门店.mp4', 'red', 2)
  await hurryPage(program)
  await goTo(program, '实拍剪辑')
  await choose(shop)
  await program.page.getByLabel('实拍视频预览').waitFor()
  await keepSound().click()
  await press(program, '确认视频，前往特效包装')
  await press(program, '全自动')
  await generateFilm(program)

  await program.restart()
  await hurryPage(program)
  await goTo(program, '实拍剪辑')
  await press(program, '确认视频，前往特效包装')
  // No order is given here: the film from before the restart must be found for the unchanged clip.
  await toCover(program).waitFor()

  // A packaging template needs the speech.
  await press(program, '自定义')
  await openTab(program, '网感包装模板')
  await program.page
    .getByRole('button', { name: /^选择.+网感包装模板$/ })
    .first()
    .click()
  await said(program, '请开启原声后生成。')
  await program.page.getByRole('link', { name: '前往开启原声' }).click()
  // Turns the sound on again, and the other clip is blue, so its film can't be mistaken for the
  // first.
  await keepSound().click()
  await choose(await filmed(program, '柜台.mp4', 'blue', 2))
  await said(program, '柜台.mp4')
  await press(program, '确认视频，前往特效包装')
  // The template was chosen only to bring up the notice; the film is made without it.
  await press(program, '移除选择')
  await generateFilm(program)
  const film = await savedFilm(program)
  expect(await colourAt(film, 1)).toBe('blue')
  expect(await mediaFacts(film)).toMatchObject({ has_audio: true })
  expect(cloud.counts.chargesByKind).toEqual({ effects: 2 })

  await press(program, '全自动')
  // Steps up to the label's parent, so that the value is looked for beside this label and not
  // elsewhere on the page.
  await program.page.getByText('视频原声').locator('..').getByText('关闭').waitFor()

  // The first clip is picked again, and has its film.
  await goTo(program, '实拍剪辑')
  await choose(shop)
  await said(program, '门店.mp4')
  // The first film was made without sound, so the switch has to go back before it can match.
  await keepSound().click()
  await press(program, '确认视频，前往特效包装')
  await press(program, '全自动')
  await toCover(program).waitFor()

  // The cloud has deleted the clip since, but not its film.
  const projects = await program.call('cloudRequest', { method: 'GET', path: '/v1/creation/projects' })
  // Projects without a source have nothing to expire.
  for (const { source } of projects as { source?: { id: string } }[])
    if (source) cloud.order({ do: 'expire', id: source.id })
  await program.restart()
  await hurryPage(program)
  await goTo(program, '实拍剪辑')
  await choose(shop)
  await press(program, '确认视频，前往特效包装')
  await toCover(program).waitFor()
  // Still the two films from above: neither picking the clip again nor its loss in the cloud led
  // to another order.
  expect(cloud.counts.chargesByKind).toEqual({ effects: 2 })
})
