import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../support/journey.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { addSample } from '../support/samples.ts'

const COPY = '😀今天的面包刚刚出炉，很好吃，欢迎来店里尝尝。'

const script = ({ page }: RunningProgram) => page.getByRole('textbox', { name: '配音文案' })
const marks = ({ page }: RunningProgram) => page.getByRole('region', { name: '配音文案' }).getByRole('listitem')
const press = ({ page }: RunningProgram, name: string) => page.getByRole('button', { name, exact: true }).click()
const choose = ({ page }: RunningProgram, name: string) => page.getByRole('menuitem', { name, exact: true }).click()

async function openVoiceStep({ page }: RunningProgram) {
  const navigation = page.getByRole('navigation', { name: '主导航' })
  await navigation.getByText('数字人视频').click()
  await navigation.getByText('配音合成').click()
}

/** Puts the caret before a word of the copy, or selects the word. */
async function goTo({ page }: RunningProgram, copy: string, word: string, select = false) {
  await page.keyboard.press('Control+Home')
  for (const _ of copy.slice(0, copy.indexOf(word)).replace('😀', '一')) await page.keyboard.press('ArrowRight')
  for (const _ of select ? word : '') await page.keyboard.press('Shift+ArrowRight')
}

journey('a marked script is heard, dubbed and still there after a restart', async ({ program }) => {
  await program.signIn()
  const { page, cloud } = program
  await addSample(program, 'voice', 'voice.wav')
  await openVoiceStep(program)
  await script(program).click()
  await page.keyboard.insertText(COPY)

  await goTo(program, COPY, '面包', true)
  await press(program, '重音')
  await goTo(program, COPY, '好', true)
  await press(program, '读音')
  await choose(program, 'hǎo')
  await goTo(program, COPY, '欢迎')
  await press(program, '停顿')
  await choose(program, '正常停顿 · 0.6 秒')
  await goTo(program, COPY, '面包')
  await page.keyboard.insertText('热')
  console.log(await marks(program).allInnerTexts(), await script(program).innerText())
  await page.keyboard.press('ArrowRight')
  await page.keyboard.insertText('大')
  console.log(await marks(program).allInnerTexts(), await script(program).innerText())
  await page.keyboard.press('Control+End')
  const written = await script(program).innerText()
  await page.keyboard.type('0123456789')
  console.log(await marks(program).allInnerTexts(), await script(program).innerText())
  await page.keyboard.press('Control+z')
  expect(await script(program).innerText()).toBe(written)

  await press(program, '试听voice.wav')
  await press(program, '暂停voice.wav')
  await press(program, '试听一句')
  await page.getByRole('tab', { name: '试听', selected: true }).waitFor()
  await press(program, '播放配音')
  await page.getByRole('button', { name: '暂停配音' }).waitFor()
  await press(program, '生成配音')
  await page.getByRole('tab', { name: '完整配音', selected: true }).waitFor()
  await page.getByRole('link', { name: '前往生成数字人' }).click()
  await page.getByRole('heading', { level: 1 }).waitFor()
  console.log(cloud.counts, page.url())

  await program.restart()
  console.log(program.page.url())
  await openVoiceStep(program)
  expect(await script(program).innerText()).toBe(written)
  console.log(
    await marks(program).allInnerTexts(),
    await program.page.getByRole('region', { name: '配音', exact: true }).innerText(),
  )
})

journey('a voice whose saving was cut off is found again, not made twice', async ({ program }) => {
  await program.signIn()
  const { cloud } = program
  await openVoiceStep(program)
  await press(program, '添加声音')
  await program.page.getByLabel('选择参考音频').setInputFiles(join(samples, 'voice.wav'))
  await press(program, '整理参考音频')
  await program.page.getByLabel('参考原稿').waitFor()
  await program.page.getByLabel('声音名称').fill('小满本人')
  const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/voice/references/<id>/save' })
  const cut = cloud.order({ do: 'lose', when: 'before', path: '/v1/voice/operations/<key>', times: 'all' })
  await press(program, '保存并使用')
  await lost.met
  await program.kill({ browser: true })

  cut.end()
  await program.startAgain()
  await openVoiceStep(program)
  await press(program, '添加声音')
  await press(program, '查询保存结果')
  await program.page.getByText('声音已保存').waitFor()
  await program.page.getByRole('button', { name: '小满本人', exact: true, pressed: true }).waitFor()
  const library = await program.call('cloudRequest', { method: 'GET', path: '/v1/assets' })
  console.log(library)
})
