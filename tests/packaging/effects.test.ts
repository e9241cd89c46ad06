/*
 * Checks that the packaging screen orders and delivers the effects it shows, in its automatic and
 * its custom mode. The first journey makes three films, one from the defaults, one from a template
 * and one with a clip inserted, and measures pixels of the last. The second disturbs the screen
 * with late defaults, changed defaults and a failing job, and the third loses the answer to a paid
 * order. The cloud's simulated troubles are placed before the press they are meant for and ended
 * by the test. Orders and charges recorded by the cloud are compared with what the page says.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import type { RunningProgram } from '../support/program.ts'
import { button, generateFilm, goTo, hurryPage, makeTalkingVideo, openTab, press, said, toCover } from './moves.ts'

const posted = ({ cloud }: RunningProgram, path: RegExp) =>
  cloud.requests.filter(request => request.method === 'POST' && path.test(request.path))
/**
 * Films are ordered in two ways: as a job, or by applying a template, whose path ends in `/apply`.
 * The result is undefined before the first order.
 */
const lastOrder = (program: RunningProgram) => posted(program, /^\/v1\/jobs$|\/apply$/).at(-1)
const switchOf = ({ page }: RunningProgram, effect: string) => page.getByRole('switch', { name: `${effect}开关` })

/** Changes the defaults in conflict with another device, and resets them, in the smallest window. */
async function tryDefaults(program: RunningProgram) {
  const { page } = program
  const dialog = page.getByRole('dialog')
  await page.setViewportSize({ width: 1000, height: 700 })
  await press(program, '全自动')
  await press(program, '调整包装模板')
  // Picks the template with the keyboard alone, so focus must already be among the templates when
  // the dialog opens.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Space')
  await page.getByRole('button', { name: /利落红/, pressed: true }).waitFor()
  const body = { expected_revision: 0, category: 'grade', value: 21 }
  // Saves revision 0 behind the page's back. The page still holds the old revision, so its own
  // confirmation must run into the conflict.
  await program.call('cloudRequest', { method: 'PUT', path: '/v1/me/default-settings', body })
  await press(program, '确认修改')
  await dialog.getByText('内容已在别处更新，请重新打开后再修改').waitFor()
  // A difference of 0 means that the dialog doesn't have to scroll, even with the conflict message
  // in it.
  expect(await dialog.locator('.dialog').evaluate(it => it.scrollHeight - it.clientHeight)).toBe(0)
  await page.getByText('万能调色模板').waitFor()
  // The second confirmation must go through and keep the template picked before the conflict.
  await press(program, '确认修改')
  await said(program, '模板内置 · 利落红')
  await press(program, '调整达芬奇调色')
  expect(await button(program, '确认修改').isDisabled()).toBe(true)
  await page.keyboard.press('Escape')
  await press(program, '自定义')
  expect(await switchOf(program, '网感包装模板').isChecked()).toBe(true)

  await press(program, '全自动')
  await press(program, '恢复系统默认')
  await page.getByRole('alertdialog').getByRole('button', { name: '恢复系统默认' }).click()
  await said(program, '独立效果组合')
  await press(program, '自定义')
  // The tab would be disabled if a template was selected.
  await openTab(program, '达芬奇调色')
  await said(program, '精选调色模板')
}

/** A clip in a colour that occurs in no other film. */
async function magentaClip({ home }: RunningProgram) {
  const file = join(home, '新品.mp4')
  // `yuv420p` is the pixel format that browsers can generally play. The file lasts one second, and
  // its name is the label looked for in the clip picker.
  await ffmpeg(['-f', 'lavfi', '-i', 'color=magenta:320x480:d=1', '-pix_fmt', 'yuv420p', file])
  return file
}

/**
 * Averages 8 by 8 pixels, starting at half the width and 40 % of the height, into one, which
 * ffmpeg writes as three bytes. Pure magenta is 255, 0, 255, and the limits leave room for
 * compression. If no frame comes out, the zeros make the answer false.
 */
async function showsClip(film: string, seconds: number) {
  const middle = ['-vf', 'crop=8:8:iw/2:ih*0.4,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const [red = 0, green = 0, blue = 0] = await ffmpeg(['-ss', seconds, '-i', film, '-frames:v', 1, ...middle])
  return red > 200 && green < 60 && blue > 200
}

hurriedJourney('a video is packaged by the defaults, by a template, and with a clip', patient, async ({ program }) => {
  const { page, cloud } = program
  await makeTalkingVideo(program)
  // Leaves the system defaults set and the custom mode open, which the steps below start from.
  await tryDefaults(program)

  await press(program, '全自动')
  await press(program, '调整达芬奇调色')
  await press(program, /美食暖调食欲款/)
  await press(program, '确认修改')
  const picture = page.getByAltText('达芬奇调色预览：美食暖调食欲款')
  await expect.poll(() => picture.evaluate((still: HTMLImageElement) => still.naturalWidth)).toBeGreaterThan(0)
  await generateFilm(program)
  expect(lastOrder(program)?.body).toMatchObject({ kind: 'effects', grade: 25 })

  await press(program, '自定义')
  // The custom settings aren't those of the film just made, so the way on to the cover must
  // disappear.
  await toCover(program).waitFor({ state: 'detached' })
  // Switching the mode back and forth needs no second video.
  await press(program, '全自动')
  await toCover(program).waitFor()

  await press(program, '自定义')
  await openTab(program, '网感包装模板')
  await press(program, '查看全部')
  await press(program, '新模板')
  await page.getByRole('group', { name: '网感包装模板列表' }).getByRole('button').first().click()
  await press(program, '确认选择')
  await page.getByRole('tab', { name: '网感包装模板' }).press('ArrowRight')
  await page.getByRole('tab', { name: '背景音乐', selected: true }).waitFor()
  await openTab(program, '网感包装模板')
  const archive = join(program.downloads, '模板.zip')
  // The answer must be there before the press that opens the save dialog.
  await program.dialogs.answer('save', archive)
  await press(program, '下载模板')
  await expect.poll(() => existsSync(archive)).toBe(true)
  await generateFilm(program)
  // Shows that the template was really ordered as such, not as a set of single effects.
  expect(lastOrder(program)?.path).toMatch(/\/apply$/)
  expect(await button(program, '更换 BGM').count()).toBe(0)

  await press(program, '移除选择')
  // Keyboard users would lose their place if focus weren't moved to the panel after the removal.
  await page.locator('#effects-tab-panel:focus').waitFor()
  await openTab(program, '风格包装')
  await press(program, '选择积木风格')
  await openTab(program, '手动画中画')
  // Matches the time segments by their checkboxes. As a locator it is resolved at each use, so it
  // serves for each opening of the editor.
  const segments = page.getByRole('dialog').locator('label:has([type=checkbox])')
  // Given up without a clip, also by the mouse's back button, it leaves the film as it was.
  for (const giveUp of [() => page.keyboard.press('Escape'), () => page.goBack()]) {
    await press(program, '配置画中画')
    await press(program, '继续')
    await segments.first().waitFor()
    await giveUp()
    await goTo(program, '特效包装')
    await openTab(program, '风格包装')
    await expect.poll(() => switchOf(program, '风格包装').isChecked()).toBe(true)
    await openTab(program, '手动画中画')
  }
  await press(program, '配置画中画')
  await press(program, '继续')
  // Clicks the later segment first, so the binding can't depend on the order of clicks.
  await segments.nth(3).click()
  await segments.nth(1).click()
  // A label such as `2.0s - 4.5s` splits into `2.0` and `4.5s`. `parseFloat` ignores the trailing
  // letter, so the middle is (2 + 4.5) / 2 = 3.25. The middle is the point furthest from both
  // cuts.
  const middles = (await segments.allInnerTexts()).map(text => {
    const [start = 0, end = 0] = text.split('s - ').map(Number.parseFloat)
    return (start + end) / 2
  })
  await press(program, '选择素材')
  await page.getByLabel('上传视频').setInputFiles(await magentaClip(program))
  await page.getByRole('radio', { name: '新品.mp4', checked: true }).waitFor()
  await press(program, '确认选择')
  await said(program, '已绑定 2 个时间轴')
  // A bound segment can't be selected for a second clip.
  expect(await segments.nth(1).isDisabled()).toBe(true)
  // A click outside the editor doesn't discard the binding.
  await page.mouse.click(4, 400)
  await press(program, '确认')
  await generateFilm(program)
  // A look at the defaults leaves the clip in its film.
  await press(program, '全自动')
  await toCover(program).waitFor({ state: 'detached' })
  await press(program, '自定义')
  await toCover(program).waitFor()
  const film = join(program.downloads, '成片.mp4')
  await program.dialogs.answer('save', film)
  await press(program, '下载媒体')
  await expect.poll(() => existsSync(film)).toBe(true)
  // Segments 1 and 3, counted from 0, were bound, so the clip must show there and nowhere else.
  // `Promise.all` keeps the order of `middles`, and the list also fixes their number at five.
  expect(await Promise.all(middles.map(time => showsClip(film, time)))).toEqual([false, true, false, true, false])
  // The films from the defaults and with the clip count as effects, the one from the template as
  // standard packaging.
  expect(cloud.counts.chargesByKind).toMatchObject({ effects: 2, standard_packaging: 1 })

  // Deleting a clip also removes its bindings, even saved ones, and the editor stays open.
  await press(program, '编辑画中画')
  await segments.first().click()
  await press(program, '选择素材')
  await press(program, '删除视频')
  await page.getByText('此素材已绑定当前画中画').waitFor()
  await press(program, '确认删除')
  await said(program, '素材已删除')
  await press(program, '取消')
  await said(program, '请先选择时间轴')
  await said(program, '尚未配置素材')
  // Giving up twice and editing again must not order the timeline anew.
  expect(posted(program, /^\/v1\/jobs$/).filter(({ body }) => body?.kind === 'timeline')).toHaveLength(1)
})

hurriedJourney('what is paid for is what the screen shows, and it arrives', patient, async ({ program }) => {
  const { page, cloud } = program
  await makeTalkingVideo(program)
  await press(program, '全自动')
  await said(program, '请先生成成片')
  await press(program, '自定义')
  await openTab(program, '达芬奇调色')
  await press(program, '选择达芬奇模版14')

  // "全自动" doesn't order the grade chosen by hand, even if the defaults arrive after the user has left the screen. The
  // cover that was chosen meanwhile stays.
  const slow = cloud.order({ do: 'delay', method: 'GET', path: '/v1/me/default-settings', times: 'all' })
  await press(program, '全自动')
  await said(program, '正在加载默认设置…')
  // While the defaults are unknown, the screen can't show what would be ordered, so ordering must
  // be impossible.
  expect(await button(program, '生成成片').isDisabled()).toBe(true)
  await goTo(program, '封面设计')
  const title = page.getByRole('textbox', { name: '发布标题与话题' })
  await title.waitFor()
  await press(program, '选择杂志封面')
  slow.end()
  await title.fill('刚出炉的面包')
  await goTo(program, '特效包装')

  await press(program, '生成成片')
  await page.getByText('新成片生成成功后会替换当前成片').waitFor()
  // The single effects charge checked below proves that cancelling here ordered nothing.
  await press(program, '取消')
  // Keeps the job at this stage until `held.end()`, or the film could be finished before the busy
  // screen is checked.
  const held = cloud.order({ do: 'hold-jobs', kind: 'effects', stage: 'generating' })
  await press(program, '生成成片')
  await press(program, '确定')
  await said(program, '正在剪辑…')
  // `includeHidden` finds the button even if the page hides it from assistive technology
  // meanwhile, and `exact` rules out longer names that contain this word.
  expect(await page.getByRole('button', { name: '自定义', exact: true, includeHidden: true }).isDisabled()).toBe(true)
  held.end()
  await toCover(program).waitFor()
  expect(lastOrder(program)?.body).not.toMatchObject({ grade: 14 })
  expect(cloud.counts.chargesByKind).toMatchObject({ effects: 1 })
  await toCover(program).click()
  await page.getByRole('button', { name: '选择杂志封面', pressed: true }).waitFor()

  // Defaults that were changed in another project leave the finished film as it is, and the next one has them.
  await title.fill('周末半价')
  // Goes past the page, as another project would. Nothing was saved in this journey yet, hence
  // revision 0.
  await program.call('cloudRequest', {
    method: 'PUT',
    path: '/v1/me/default-settings',
    body: { expected_revision: 0, category: 'grade', value: 25 },
  })
  await goTo(program, '特效包装')
  await said(program, '美食暖调食欲款')
  await toCover(program).waitFor()
  // It also stays usable when the next one fails.
  cloud.order({ do: 'fail-job', kind: 'effects' })
  await press(program, '重新生成')
  await press(program, '确定')
  await said(program, '本次生成失败：')
  // Although it failed, the order must have carried the new default; the film before it must
  // survive.
  expect(lastOrder(program)?.body).toMatchObject({ kind: 'effects', grade: 25 })
  await toCover(program).waitFor()
  // And when the former defaults are set again.
  await press(program, '恢复系统默认')
  await page.getByRole('alertdialog').getByRole('button', { name: '恢复系统默认' }).click()
  await page.getByText('美食暖调食欲款').waitFor({ state: 'detached' })
  // `count()` doesn't wait, so the dialog must be gone before the link is counted.
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  expect(await toCover(program).count()).toBe(1)
})

hurriedJourney('a custom style whose answer was lost is made and paid once', patient, async ({ program }) => {
  const { page, cloud } = program
  await hurryPage(program)
  await goTo(program, '数字人视频')
  await goTo(program, '特效包装')
  await openTab(program, '风格包装')
  // Without a method, the failure hits the loading of the list. The 7 styles must be offered all
  // the same.
  const down = cloud.order({ do: 'answer', when: 'before', path: '/v1/custom-styles', status: 500, times: 'all' })
  await press(program, '更换模板')
  await button(program, '自定义风格加载失败，重试').waitFor()
  await said(program, '共 7 种风格')
  down.end()

  async function order() {
    await press(program, '自定义风格')
    await page.getByLabel('风格包装描述').fill('蓝色科技感，节奏明快')
    // The spaces around the name are deliberate: the alternative text awaited below has none
    // between name and suffix.
    await page.getByLabel('风格名称').fill(' 我的科技风 ')
    await press(program, '生成风格')
  }
  // The first trouble lets the order reach the cloud and loses the answer; the second loses the
  // lookup by key before it arrives. The page therefore can't learn that its order exists. Waiting
  // for the second to be met makes sure that the page has tried.
  const lost = [
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/custom-styles', times: 'all' }),
    cloud.order({ do: 'lose', when: 'before', path: '/v1/jobs/by-key/<key>', times: 'all' }),
  ]
  await order()
  await lost[1]?.met
  await button(program, '生成风格').waitFor()
  for (const trouble of lost) trouble.end()
  // The order continues after its dialog has closed.
  await press(program, '取消')
  // The same input again must lead to the order already placed. A new one would show as 9 styles
  // instead of 7 + 1 = 8, and as a second charge.
  await order()
  await said(program, '风格已生成')
  await said(program, '共 8 种风格')
  await page.getByRole('button', { name: /我的科技风/, pressed: true }).waitFor()
  await press(program, '确认选择')
  await page.getByAltText('我的科技风封面').waitFor()
  expect(await button(program, '预览效果').count()).toBe(0)
  // `toEqual` also rules out charges of other kinds.
  expect(cloud.counts.chargesByKind).toEqual({ custom_style: 1 })
})
