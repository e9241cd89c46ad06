/*
 * Runs from top to bottom as a script: it starts the program, works through its screens as a user
 * would, and writes screenshots into `docs/pictures`. The steps in the `try` block share one
 * `program` and one `page`, and `take` photographs whatever the steps before it have left on the
 * screen. Their order therefore matters: samples and conversations made early are picked up again
 * later. Faults found by `takePictures` are printed and don't stop the run, while a step that
 * throws ends it once the program has been stopped.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ArticleBlock, ArticleTag } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { openTab, toCover } from '../packaging/moves.ts'
import { openPhone } from '../phone/phone.ts'
import { openPosters, poster, pressPoster } from '../posters/moves.ts'
import { addSample } from '../support/moves.ts'
import { type RunningProgram, samples, startProgram } from '../support/program.ts'
import { savePicture, sizes, takePictures } from './pictures.ts'

const lines = (tag: ArticleTag, ...texts: string[]): ArticleBlock[] =>
  texts.map(text => ({ tag, children: [{ text }] }))

/** Creates a typical article, and opens it in the editor. */
async function openDemoArticle({ call, page }: Pick<RunningProgram, 'call' | 'page'>): Promise<void> {
  // The result is cast to `GrowthArticle` without a check, so a changed answer would show up only
  // later, as a missing `articleId` or `revisionId`.
  const ask = (operation: string, fields: object) =>
    call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const { articleId, revisionId } = await ask('create', {})
  const src = `data:image/jpeg;base64,${readFileSync(join(samples, 'shop.jpg')).toString('base64')}`
  const blocks: ArticleBlock[] = [
    ...lines('p', '早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。', '总有人问我：一只可颂，凭什么卖十八块？'),
    ...lines('h2', '它真的很难做'),
    ...lines('p', '面团和黄油要反复折叠二十七层，再发酵十六个小时。哪一步急了，切开都看得出来。'),
    ...lines('blockquote', '好面包不赶时间，赶时间的人才更需要它。'),
    ...lines('h2', '怎么挑一只好可颂'),
    {
      tag: 'ul',
      children: lines('li', '掂一掂：越轻，层次越分明', '看切面：蜂窝要大而均匀', '听声音：掰开时有清脆的一声'),
    },
    ...lines('p', '这个周末，到店说一句“早安小满”，第二只半价。'),
    { tag: 'img', src, alt: '小满面包房' },
  ]
  // Saved before the editor opens, so that the editor finds the whole text. The wait below looks
  // for a heading from `blocks`: change both together.
  await ask('save', { articleId, revisionId, patch: { title: '一只可颂，凭什么卖十八块？', blocks, theme: 4 } })
  await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)
  await page.frameLocator('iframe[title="文章正文编辑器"]').getByText('怎么挑一只好可颂').waitFor()
}

const folder = 'docs/pictures'
/**
 * The first entry of `sizes`, 1680 pixels wide, is the one whose pictures are kept. Putting
 * another size first would change the width of the README's pictures.
 */
const [large] = sizes
const ip = {
  name: '小满',
  background: '做了十二年面包，从街边小店做到和睦路上的老字号。',
  description: '说话实在，爱讲面团背后的故事，不用夸张的词。',
}
/**
 * `pointAt` counts characters in this string to find a place in the text field, so the field must
 * hold exactly this text, line breaks included.
 */
const script = [
  '每天早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。',
  '总有人问我：一只可颂，凭什么卖十八块？',
  '因为它真的很难做。面团和黄油要反复折叠二十七层，再发酵十六个小时。',
  '这个周末，到店说一句“早安小满”，第二只半价。',
].join('\n')

const stiff = [
  '在当今快节奏的时代，一只好面包赋能每一个清晨。小满面包房的可颂要折叠二十七层，再发酵十六个小时。',
  '我们每天六点开炉，全方位打造新鲜的味道。一只十八块，这个周末第二只半价。',
  '希望能帮到你。',
].join('\n\n')

const topics = [
  ['第一炉可颂六点出炉，谁在排队', 'copy'],
  ['为什么我们的海盐卷只卖到下午', 'store'],
  ['一只蛋糕从画稿到进盒', 'creative'],
  ['老顾客十二年只买一种吐司', 'wechat'],
  ['面团发酵十六小时，图什么', 'digital'],
  ['孩子第一次做饼干，别先教步骤', 'store'],
  ['办公室下午茶怎么点不踩雷', 'copy'],
  ['元旦营业时间和新品预告', 'wechat'],
] as const

/** npm run pictures: goes through the program as a new user and takes the README's pictures. */
mkdirSync(folder, { recursive: true })
/**
 * Started outside `try`: if this fails, there is no program to stop.
 */
const program = await startProgram()
const { page } = program
/**
 * Playwright applies `exact` to strings only. A regular expression may match part of a name. If
 * several buttons fit, the click fails instead of choosing one.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
const goTo = (step: string) => page.getByRole('navigation', { name: '主导航' }).getByText(step, { exact: true }).click()

/**
 * Saves one picture but goes through both window sizes, so the faults of the small window are
 * printed too. `takePictures` ends with the small size, so the steps after a `take` run in a
 * window of 1000 by 700.
 */
async function take(name: string, route?: string) {
  // The click is dispatched straight to the button, without waiting until it is visible and
  // uncovered. An error, as from a notice that has vanished meanwhile, is ignored.
  for (const close of await page.getByRole('button', { name: '关闭通知' }).elementHandles())
    await close.dispatchEvent('click').catch(() => {})
  // Takes the pointer off the button pressed last, which could otherwise be pictured in its hover
  // state.
  await page.mouse.move(0, 0)
  await takePictures(program, route, (picture, width, faults) => {
    if (width === large.width) savePicture(`${folder}/${name}.png`, picture)
    for (const fault of faults) console.log(`${name} (${width}): ${fault}`)
  })
}

/** Moves the caret behind these words of the script, or selects them. */
async function pointAt(words: string, select = false) {
  // The keys go to the focused field, so that must be the script's. For '十八块？', which starts at
  // index 44 and has 4 characters, the caret moves 48 places from the start. Words that aren't in
  // `script` raise no error: `indexOf` gives -1 and the caret stops at a wrong place.
  await page.keyboard.press('Control+Home')
  for (let at = script.indexOf(words) + words.length; at > 0; at--) await page.keyboard.press('ArrowRight')
  for (const _ of select ? words : '') await page.keyboard.press('Shift+ArrowLeft')
}

try {
  await press('我已知晓，继续')
  await page.getByAltText('微信登录二维码').waitFor()
  await take('sign-in')
  await program.signIn()
  await program.call('saveMyContextCategory', 'ip', ip)
  // Later steps choose by these names: '小满本人' is the voice for the dubbing, and the photo '小满'
  // becomes the avatar.
  for (const name of ['早安主播', '店长阿南', '小满本人']) await addSample(program, 'voice', 'voice.wav', name)
  await addSample(program, 'photo', 'photo.jpg', '小满')
  await take('workbench')

  await goTo('数字人视频')
  await goTo('数字人')
  await press('图片数字人')
  await page.getByRole('button', { name: '生成图片数字人' }).waitFor()
  await goTo('配音合成')
  await page.getByRole('textbox', { name: '配音文案' }).click()
  await page.keyboard.insertText(script)
  // Both phrases stand behind the place of the pause. They are marked first, while offsets counted
  // in `script` still hold, whatever the pause adds to the text.
  for (const words of ['二十七层', '第二只半价']) {
    await pointAt(words, true)
    await press('重音')
  }
  await pointAt('十八块？')
  await press('停顿')
  await page.getByRole('menuitem', { name: '正常停顿 · 0.6 秒' }).click()
  await press('小满本人')
  await press('生成配音')
  // `disabled: false` makes this wait for a play button that can be pressed, not just for one that
  // is shown.
  await page.getByRole('button', { name: '播放配音', disabled: false }).waitFor()
  await take('voice')

  await page.getByRole('link', { name: '前往生成数字人' }).click()
  await page.getByRole('region', { name: '我的形象' }).getByText('小满').click()
  await press('选择背景')
  await take('backgrounds')
  await press('关闭弹窗')
  await press('生成图片数字人')
  await page.getByRole('button', { name: '不用包装与封面' }).waitFor()
  await take('avatar')

  await press('满意，前往剪辑')
  await press('生成成片')
  await toCover(program).waitFor({ timeout: 90_000 })
  await openTab(program, '网感包装模板')
  await take('effects')
  await toCover(program).click()
  await press('生成标题')
  await press('生成封面')
  const toPublish = page.getByRole('link', { name: '满意，前往发布' })
  await toPublish.waitFor({ timeout: 90_000 })
  await take('cover')
  await toPublish.click()
  await take('publish')
  await take('writing', '/industry')
  await page.getByText('爆款参考', { exact: true }).click()
  await page.getByRole('combobox', { name: '行业搜索关键词' }).fill('餐饮')
  await page.keyboard.press('Enter')
  await page.getByRole('article').first().waitFor()
  await take('reference')
  await take('copy', '/copy')
  await press('更多文案操作')
  await page.getByRole('menuitem', { name: '文案一键产出视频' }).click()
  await take('one-click')
  await press('取消')

  await goTo('走心视频')
  await press(/生意做久了才懂/)
  // Polls until the first text area of the page holds some text, so that an empty script isn't
  // confirmed.
  await page.waitForFunction(() => document.querySelector('textarea')?.value)
  await press('确认文案，开始制作')
  await page.getByLabel('选择原始视频').setInputFiles(join(samples, 'shop-long.mp4'))
  await page.getByAltText('字幕预览').waitFor()
  await take('heartfelt')

  await goTo('实拍剪辑')
  await openTab(program, '智能混剪')
  await page.getByLabel('选择口播视频').setInputFiles(join(samples, 'talk.mp4'))
  await page.getByText('talk.mp4', { exact: true }).waitFor()
  const materials = ['shop.mp4', 'shop-long.mp4', 'photo.jpg'].map(name => join(samples, name))
  await page.getByLabel('添加画面素材', { exact: true }).setInputFiles(materials)
  await page.getByText('photo.jpg', { exact: true }).waitFor()
  await press('开始混剪')
  const candidates = page.getByRole('group', { name: '本次候选视频' }).getByRole('button')
  // `nth` counts from zero: this waits until at least three candidates show a text with '秒'.
  await candidates.filter({ hasText: '秒' }).nth(2).waitFor({ timeout: 90_000 })
  await take('remix')

  await openPosters(program, 'moments')
  await poster(program).getByLabel('店铺或商品名').fill('小满面包房')
  await poster(program).getByLabel('创作要求').fill('海盐可颂新上市，周末第二只半价')
  await poster(program).getByLabel('图片数量').selectOption({ label: '3 图系列' })
  // The wait below is for four drawings, though three posters are ordered: the selected one and
  // the three in the row.
  await pressPoster(program, '生成 3 张海报')
  // Shows the selected poster and the row below it.
  await poster(program).locator('svg.poster').nth(3).waitFor({ timeout: 90_000 })
  await take('posters')
  await pressPoster(program, '添加附加信息')
  await pressPoster(program, '文字')
  await poster(program).getByLabel('文字内容').fill('和睦路 18 号 · 早安小满')
  for (const [name, value] of Object.entries({ 横向位置: 292, 纵向位置: 1350, 字号: 46 }))
    await poster(program).getByLabel(name).fill(String(value))
  await take('poster-layers')

  await openDemoArticle(program)
  await take('article')
  await press('◉ 预览')
  await page.getByRole('dialog').locator('iframe').nth(2).waitFor()
  await take('article-themes')
  await press('关闭')
  // The order has to be placed before the instruction is sent, or the answer could pass it by. It
  // is ended only after the picture, which shows the text while it is being written.
  const halted = program.cloud.order({ do: 'article', as: 'halt' })
  await press('对话')
  await page.getByRole('textbox', { name: '写作指令' }).fill('把开头写得更有画面感')
  await press('发送写作指令')
  await halted.met
  await page.getByRole('region', { name: '正在生成的文案' }).waitFor()
  await take('article-writing')
  halted.end()

  // Opened here and not through the route of `take`, which would leave no moment to fill in the
  // text before the picture.
  await page.evaluate(() => location.assign('#/wechat-growth/deai'))
  await page.getByRole('textbox', { name: '原文' }).fill(stiff)
  await press('开始改写')
  await page.getByText('改写后表达评分').waitFor({ timeout: 90_000 })
  await take('expression')

  await goTo('AI客服')
  await press('对话')
  await page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name: '林知夏' }).click()
  await page.getByRole('complementary', { name: '顾客信息' }).getByText('小红书').waitFor()
  await take('inbox')
  await press('数据报表')
  await page.locator('.console-figure').first().waitFor()
  await take('report')

  await press('设置')
  await press('自动化列表')
  await press('十分钟没留电话就发留资卡')
  await page.getByLabel('规则名称').waitFor()
  await take('flow')
  await press('取消')

  await press('AI员工')
  await press(/^查看 小麦/)
  await press('技能矩阵')
  for (const skill of ['筛选', '获线']) await page.getByRole('switch', { name: `${skill}技能开关` }).check()
  await press('保存')
  await page.locator('.toast.done').last().waitFor()
  await press(/^获线/)
  await take('staff-skills')
  await press('返回员工列表')
  await press(/^查看 小麦/)
  await press('预览')
  await press('开始对话')
  // A locator is looked up anew at each use, so this stays the last text box of the dialog while
  // the conversation grows.
  const words = page.getByRole('dialog').getByRole('textbox').last()
  for (const [question, answer] of [
    ['吐司多少钱？', /元/],
    ['好的，我的电话是 13712345678', /13712345678/],
  ] as const) {
    await words.fill(question)
    await words.press('Enter')
    await page.getByRole('dialog').getByText(answer).last().waitFor()
  }
  await take('staff-preview')
  await page.keyboard.press('Escape')

  await goTo('生意帮手')
  // The steps act on `helper`, but `take` still photographs `program.page`.
  const helper = await program.helperPage()
  await helper.locator('input[type=file]').setInputFiles(join(samples, 'cake-sales.xlsx'))
  await helper.getByLabel('消息').fill('看看卖得怎么样')
  await helper.getByLabel('消息').press('Enter')
  await helper
    .getByRole('button', { name: /汇总\.xlsx/ })
    .last()
    .click()
  await helper.getByRole('cell').first().waitFor()
  await take('helper')

  const phone = await openPhone(program)
  await phone.signIn()
  // This link carries the question asked in the helper above, so the phone's part can't run before
  // it.
  const talk = phone.page.getByRole('link', { name: /看看卖得怎么样/ })
  await talk.waitFor()
  await phone.page.getByLabel('任务').fill('端午节快到了，帮我想三个朋友圈活动，礼盒第二只半价')
  // The phone has a page of its own, so its pictures bypass `take`: one size, and no search for
  // faults. The task above is typed but not sent.
  savePicture(`${folder}/phone.png`, await phone.page.screenshot({ animations: 'disabled' }))
  await talk.tap()
  await phone.page.getByRole('button', { name: '复制回答' }).last().waitFor()
  savePicture(`${folder}/phone-helper.png`, await phone.page.screenshot())
  await phone.close()

  const today = Date.now()
  for (const [index, [title, target]] of topics.entries()) {
    // Spreads the topics two days apart around today: index 0 gives -4 days, index 2 today and
    // index 7 +10 days. The Swedish locale writes a local date as year-month-day with hyphens.
    const date = new Date(today + (index * 2 - 4) * 86_400_000).toLocaleDateString('sv')
    const topic = { id: `topic-${index}`, title, date, targets: [target] }
    await program.call('mentorAgent', { operation: 'companion', action: 'save_topic', input: { topic } })
  }
  await take('calendar', '/ip-companion/calendar')

  await take('works', '/my-videos')
  await take('my-context', '/my-context')
  await take('live-acquisition', '/live-acquisition')
  await take('account', '/account')
} finally {
  await program.stop()
}
// Reached only if no step has thrown. Ends the process even if something still keeps it open.
process.exit(0)
