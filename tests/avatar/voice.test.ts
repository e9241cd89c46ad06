/*
 * Drives the voice step of the running program as a user would, and checks what the cloud was
 * asked and what was charged. The helpers find controls by their Chinese accessible names, while
 * `select` and `typeQuickly` send keys to whatever has the focus, so the script must have it
 * first. Faults are ordered from the cloud before the press that meets them. Work repeated after a
 * lost answer, a restart or a stray click then shows up in the recorded requests or charges.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney as journey } from '../support/journey-shared.ts'
import { addSample, button, goTo, hurryPage, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

const editor = ({ page }: RunningProgram) => page.getByRole('region', { name: '配音文案' })
const marks = (program: RunningProgram) => editor(program).getByRole('listitem').allInnerTexts()
const script = (program: RunningProgram) => editor(program).getByRole('textbox').innerText()
const choose = ({ page }: RunningProgram, name: string) => page.getByRole('menuitem', { name, exact: true }).click()

async function openVoiceStep({ page }: RunningProgram) {
  const navigation = page.getByRole('navigation', { name: '主导航' })
  await navigation.getByText('数字人视频').click()
  await navigation.getByText('配音合成').click()
}

/** Moves the caret to a position, and selects `count` characters from there. */
async function select({ page }: RunningProgram, start: number, count = 0) {
  await page.keyboard.press('Control+Home')
  // One press passes a whole 😀, though it takes two units in a JavaScript string, so positions
  // count visible characters: in the first journey 4 is the place before 面包.
  for (let i = 0; i < start; i++) await page.keyboard.press('ArrowRight')
  for (let i = 0; i < count; i++) await page.keyboard.press('Shift+ArrowRight')
}

/** Types without any time passing in the page, so that a slow machine counts as a fast typist. */
async function typeQuickly({ page }: RunningProgram, keys: string) {
  // The handle keeps a function that lives in the page, as the real clock can only be put back
  // there.
  const release = await page.evaluateHandle(() => {
    const { now } = Date
    const moment = now()
    Date.now = () => moment
    return () => Object.assign(Date, { now })
  })
  await page.keyboard.type(keys)
  await release.evaluate(run => void run())
}

journey('a marked script is heard, dubbed and still there after a restart', async ({ program }) => {
  await hurryPage(program)
  const { page, cloud } = program
  const voice = await addSample(program, 'voice', 'voice.wav')
  await openVoiceStep(program)
  await editor(program).getByRole('textbox').click()
  await page.keyboard.insertText('😀今天的面包刚刚出炉。很好吃，欢迎来店里尝尝。')

  // Characters 4 and 5 are 面包, 6 and 7 are 刚刚, and 12 is 好, which has more than one reading.
  await select(program, 4, 2)
  await press(program, '重音')
  await select(program, 6, 2)
  await press(program, '重音')
  await select(program, 12, 1)
  await press(program, '读音')
  await page.getByLabel('记住此词读音').check()
  await choose(program, 'hǎo')
  await page.getByText('已记住此词读音', { exact: true }).waitFor()
  // Text before a mark moves it; text within removes it.
  await select(program, 4)
  await page.keyboard.insertText('热')
  // With 热 added, the marked 刚刚 starts at 7, so 8 lies inside it and 才 takes that mark away.
  await select(program, 8)
  await page.keyboard.insertText('才')
  await select(program, 17)
  await press(program, '停顿')
  await choose(program, '正常停顿 · 0.6 秒')
  const written = '😀今天的热面包刚才刚出炉。很好吃，欢迎来店里尝尝。'
  const marked = ['面包 · 重音', '好 · 读音 · hǎo', '停顿 0.6 秒']
  // While the clock stands still the ten digits count as one stretch of typing, so the single
  // Control+z below takes them all back and leaves the marks as they were.
  await typeQuickly(program, '0123456789')
  expect(await script(program)).toContain('0123456789欢迎')
  await page.keyboard.press('Control+z')
  expect([await script(program), await marks(program)]).toEqual([written, marked])

  // Selecting 好 puts the trial on the second sentence, which the preview range below gives as 13
  // to 25.
  await select(program, 14, 1)
  expect(await button(program, '生成配音').isDisabled()).toBe(true)
  await press(program, '试听voice.wav')
  await button(program, '暂停voice.wav').waitFor()
  await press(program, '试听一句')
  await page.getByRole('tab', { name: '试听', selected: true }).waitFor()
  await press(program, '播放配音')
  await button(program, '暂停配音').waitFor()
  // A search hides the voice that speaks and costs, so its name is shown.
  await press(program, '搜索声音')
  await page.getByRole('searchbox', { name: '搜索声音' }).fill('店主')
  await said(program, '当前声音：voice.wav')
  await press(program, '收起声音搜索')
  // The computer is suspended for a minute, so the order's answer is lost.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
  await press(program, '生成配音')
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 60_000
  })
  await page.getByRole('tab', { name: '完整配音', selected: true }).waitFor()
  await page.getByRole('link', { name: '前往生成数字人' }).click()
  // The anchored pattern allows a step number before 数字人 but doesn't match the longer 数字人视频.
  await page
    .getByRole('navigation', { name: '主导航' })
    .locator('[aria-current]', { hasText: /^\d?数字人$/ })
    .waitFor()

  const orders = cloud.requests.filter(({ method, path }) => method === 'POST' && path === '/v1/jobs')
  const jobs = orders.map(({ key }) => program.call('cloudRequest', { method: 'GET', path: `/v1/jobs/by-key/${key}` }))
  // Offsets count 😀 as one character: in the final text 面包 stands at 5 to 7, 好 at 14 to 15, and
  // the pause sits at 17, between the comma and 欢迎.
  const annotations = [
    { type: 'emphasis', start: 5, end: 7, source: '面包' },
    { type: 'reading', start: 14, end: 15, reading: 'hǎo', reading_mode: 'pinyin' },
    { type: 'pause', start: 17, end: 17, pause_ms: 600 },
  ]
  // The lengths must agree too, so a second POST for the order whose answer was lost would fail
  // here.
  expect(await Promise.all(jobs)).toMatchObject([
    {
      snapshot: { reference_id: voice, voice_design: { purpose: 'preview', preview_range: { start: 13, end: 25 } } },
    },
    { snapshot: { reference_id: voice, text: written, voice_design: { purpose: 'final', annotations } } },
  ])

  await program.restart()
  await openVoiceStep(program)
  await program.page.getByRole('tab', { name: '完整配音', selected: true }).waitFor()
  expect([await script(program), await marks(program)]).toEqual([written, marked])
  await program.page.getByText('voice.wav · 自然').waitFor()
  await press(program, '播放配音')
  await button(program, '暂停配音').waitFor()
  await program.page.getByText('更多声音调整').click()
  await press(program, '个人读音')
  await button(program, '删除好读音').waitFor()
  // The list comes after a wait: a key that was meant for something else deletes nothing.
  await program.page.keyboard.press('Space')
  await press(program, '删除好读音')
  await program.page.getByText('还没有保存的读音').waitFor()
  // One charge for the sentence and one for the whole script; playing it after the restart adds
  // none.
  expect(cloud.counts.charges).toBe(2)
})

journey('a voice whose saving was cut off is found again, not made twice', async ({ program }) => {
  await hurryPage(program)
  const { cloud } = program
  await openVoiceStep(program)
  await press(program, '添加声音')
  await program.page.getByLabel('选择参考音频').setInputFiles(join(samples, 'voice.wav'))
  await press(program, '整理参考音频')
  await program.page.getByText('调整片段').waitFor()
  await program.page.getByLabel('声音名称').fill('小满本人')
  // The cloud saves the voice, but the answer is lost.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/voice/references/<id>/save' })
  // Holding back the answer to this question keeps the page from learning that the voice was saved
  // before the program is killed.
  const asking = cloud.order({ do: 'delay', path: '/v1/voice/operations/<key>' })
  await press(program, '保存并使用')
  await asking.met
  await program.kill({ browser: true })
  asking.end()

  const path = '/v1/speech/capabilities'
  // Ordered before the program starts again, so that its first reading of the capabilities already
  // fails; it lasts until `unread.end()`.
  const unread = cloud.order({ do: 'answer', when: 'before', path, status: 503, times: 'all' })
  await program.startAgain()
  await openVoiceStep(program)
  await press(program, '添加声音')
  await press(program, '查询保存结果')
  await program.page.getByText('声音已保存', { exact: true }).waitFor()
  await program.page.getByRole('button', { name: '小满本人', exact: true, pressed: true }).waitFor()
  expect(await program.page.getByRole('region', { name: '选择声音' }).getByRole('listitem').count()).toBe(1)
  // Counted over both runs: the second one asks what became of the saving and doesn't send it
  // again.
  expect(cloud.requests.filter(({ path }) => path.endsWith('/save'))).toHaveLength(1)

  // The voice can imitate its recording's expression, and this setting is saved under a name.
  await program.page.getByText('更多声音调整').click()
  await program.page.getByText('按照下方选项调整表达。').waitFor()
  // The last word fits, though the letters that spell it don't.
  const note = program.page.getByRole('textbox', { name: '补充表达' })
  // 98 characters and the two of 温柔 make 100, and the x typed afterwards is refused. While it is
  // being composed, wenrou brings the text to 104, so cutting it off then would spoil the word.
  await note.fill('慢'.repeat(98))
  await note.press('End')
  const keyboard = await program.page.context().newCDPSession(program.page)
  for (const text of ['w', 'wenr', 'wenrou', '温柔'])
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await keyboard.send('Input.insertText', { text: '温柔' })
  await program.page.keyboard.type('x')
  const written = `${'慢'.repeat(98)}温柔`
  await expect.poll(() => note.inputValue()).toBe(written)
  await program.page.getByLabel('表达方式').selectOption('参考录音表达')
  // The second round saves under the name that the first one took, so one item at version 2 is
  // expected instead of two items.
  for (const save of ['保存', '覆盖同名表达']) {
    await press(program, '保存表达')
    await press(program, save)
    await program.page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  expect(await program.call('cloudRequest', { method: 'GET', path: '/v1/voice/expressions' })).toMatchObject({
    items: [{ name: '参考录音表达', version: 2, design: { delivery: { reference_style: true, note: written } } }],
  })
  // The languages couldn't be read at the start: opening the page reads them again.
  await goTo(program, '数字人')
  unread.end()
  await openVoiceStep(program)
  await program.page.getByLabel('配音方言或语种').selectOption('粤语')
})

journey(
  'a described voice is paid for once, whatever the mouse does, and heard before it is kept, also later',
  async ({ program }) => {
    await hurryPage(program)
    const { page, cloud } = program
    await openVoiceStep(program)
    await press(program, '添加声音')
    await press(program, '描述创建')
    await press(program, '温柔知性女声')
    await press(program, '创建试听')
    // The second click of a double click comes after the answer, and another click misses the dialog.
    await button(program, '再试一种').hover()
    // A click count of 2 marks this as the second half of a double click, falling on the button
    // under the pointer.
    await page.mouse.down({ clickCount: 2 })
    await page.mouse.up({ clickCount: 2 })
    await page.mouse.click(20, 500)

    await page.getByRole('dialog').getByRole('button', { name: '播放配音' }).click()
    await button(program, '暂停配音').waitFor()
    await press(program, '关闭')
    await press(program, '添加声音')
    await press(program, '保存并使用')
    await page
      .getByRole('region', { name: '选择声音' })
      .getByRole('button', { name: '温柔知性女声', pressed: true })
      .waitFor()
    // Neither the stray clicks nor the saving may add to the one charge for creating the voice.
    expect(cloud.counts.charges).toBe(1)

    await press(program, '添加声音')
    await press(program, '描述创建')
    await press(program, '清朗青年男声')
    await press(program, '创建试听')
    await press(program, '移除清朗青年男声 · 1')
    await press(program, '移除')
    await button(program, '创建试听').waitFor()
    await press(program, '关闭')
    // With its candidate removed, the description isn't taken up again: the dialog opens on the
    // reference audio.
    await press(program, '添加声音')
    await said(program, '选择参考音频')
  },
)
