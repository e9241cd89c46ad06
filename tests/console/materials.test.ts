/*
 * Checks the console's settings lists: smart cards, searches, quick replies and tags. Where an
 * answer is lost after the cloud has done the work, the page must ask about the original request
 * instead of blindly repeating it, and the cloud's request log shows what was really sent. That
 * log grows over a whole journey, so the counts read from it are running totals. Lists are polled,
 * since they follow the cloud's answers.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { openSettings } from './moves.ts'

const API = '/v1/private-customer'

/**
 * The path is matched by its beginning, so requests to deeper paths under it count too. The method
 * tells saves from reads of the same path.
 */
const sent = ({ cloud }: RunningProgram, method: string, path: string) =>
  cloud.requests.filter(request => request.method === method && request.path.startsWith(API + path))

journey('a smart card is saved though its answer is lost, and never over a colleague', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '智能卡片')
  const name = page.getByLabel('卡片名称')
  // Returns with the editor still open and the outcome unknown: the cloud has stored the new name,
  // but the page never heard so. The name stays locked until the caller asks for the result.
  const edit = async (from: string, to: string) => {
    await button(program, from).click()
    await name.fill(to)
    cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: `${API}/records/smart_card/<id>` })
    await press(program, '保存')
    await button(program, '查询原保存结果').waitFor()
    expect(await name.isDisabled()).toBe(true)
  }
  // Nobody else has touched the card, so the query finds the page's own save and the editor
  // closes.
  await edit('店长名片', '店长的名片')
  await press(program, '查询原保存结果')
  await said(program, '卡片已保存')
  await name.waitFor({ state: 'detached' })

  await edit('店长的名片', '小满的名片')
  // The colleague's order finds the card by 小满的名片, the name from the save whose answer was lost.
  // The query then meets a third name, so it must not report success, and the editor opens again
  // with the typed text kept.
  cloud.order({ do: 'colleague', kind: 'smart_card', record: '小满的名片', rename: '阿南的名片' })
  await press(program, '查询原保存结果')
  await button(program, '保存').waitFor()
  expect(await name.inputValue()).toBe('小满的名片')
  // The notice from the first edit may still be showing, so one is allowed. A second would mean
  // that the colleague's change was taken for this save.
  expect(await page.getByText('卡片已保存', { exact: true }).count()).toBeLessThan(2)
  // Escape asks first, "取消" doesn't.
  await page.keyboard.press('Escape')
  // Closing the question returns to the editor with the text untouched, so the draft is still
  // there to be given up by 取消 below.
  await page.getByRole('dialog', { name: '有未保存的更改' }).getByRole('button', { name: '关闭' }).click()
  expect(await name.inputValue()).toBe('小满的名片')
  await press(program, '取消')
  await button(program, '阿南的名片').waitFor()
})

journey('a name copied from a spreadsheet, tab included, is found in every list', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openSettings(program, '智能卡片')
  // Each row gives the section to open, the label of its search field and a name that exists
  // there.
  for (const [section, field, name] of [
    ['智能卡片', '搜索名称', '店长名片'],
    ['自动化列表', '搜索规则名称', '问到茶歇就打标签'],
    ['自动触达', '搜索计划名称', '中秋直播的提问'],
    ['顾客', '搜索顾客', '林知夏'],
  ] as const) {
    await press(program, section)
    await page.getByLabel(field).fill(`${name}\t`)
    await page.getByLabel(field).press('Enter')
    // The expected array has one element, so the search must both find the name and filter out the
    // other rows.
    await expect.poll(() => page.locator('tbody tr').allInnerTexts()).toEqual([expect.stringContaining(name)])
  }

  await press(program, '设置')
  await press(program, '企微群发任务')
  await press(program, '新增任务')
  await press(program, '请选择账号')
  await page.getByLabel(/企微/).check()
  await page.keyboard.press('Escape')
  await page.getByText('指定用户', { exact: true }).click()
  await page.getByLabel('搜索联系人').fill('林知夏\t')
  // Gives undefined until the first contact search is sent, which the poll simply tries again. The
  // body must carry the name without its tab.
  const contacts = () => sent(program, 'POST', '/outreach/contacts').at(-1)?.body
  await expect.poll(contacts).toMatchObject({ q: '林知夏' })
  await press(program, '企微群发任务')
  await press(program, '不保存，继续')
})

journey('a quick reply with colour, emoji and a picture is stored once', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '快捷回复')
  await press(program, '添加快捷回复')
  await page.getByPlaceholder('请输入标题').fill('新品上市')
  await page.getByLabel('消息类型 1').selectOption('富文本')
  const text = page.getByRole('textbox', { name: '富文本内容' })
  await text.click()
  await page.keyboard.type('今天有')
  // The colour is chosen between two pieces of typing, so it applies to 桂花吐司 and not to the words
  // before it.
  await press(program, '展开字体颜色')
  await page.getByRole('menuitemradio', { name: '红色', exact: true }).click()
  await page.keyboard.type('桂花吐司')
  await press(program, 'Emojis')
  await page.getByLabel('搜索表情').fill('bread')
  await button(program, 'bread').click()
  // A look at another type costs nothing.
  for (const type of ['文本', '富文本']) await page.getByLabel('消息类型 1').selectOption(type)

  await press(program, '添加消息内容')
  await page.getByLabel('消息类型 2').selectOption('图片')
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/material-assets` })
  // Start waiting before the click, because the file chooser event would be missed if it fired
  // first.
  const choosing = page.waitForEvent('filechooser')
  await press(program, '选择图片')
  await (await choosing).setFiles(join(samples, 'photo.jpg'))
  // A picture that is chosen but not yet stored blocks the whole reply from being saved.
  expect(await button(program, '确定').isDisabled()).toBe(true)
  await press(program, '保存图片')
  await press(program, '查询原上传结果')
  await button(program, '更换图片').waitFor()

  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/quick_reply` })
  await press(program, '确定')
  await said(program, '回执未确认，请重试原保存请求。')
  await press(program, '查询原保存结果')
  await said(program, '保存成功')
  const rows = page.getByRole('row', { name: '新品上市' })
  await expect.poll(() => rows.count()).toBe(1)
  const keys = sent(program, 'POST', '/records/quick_reply').map(({ key }) => key)
  // The reply was posted twice, first with its answer lost and then by the query, but under one
  // key, so the cloud stores one. The picture was posted once: its query sends no second upload.
  // That gives 2, 1 and 1.
  expect([keys.length, new Set(keys).size, sent(program, 'POST', '/material-assets').length]).toEqual([2, 1, 1])

  await press(program, '新品上市操作')
  await page.getByRole('menuitem', { name: '编辑' }).click()
  // The locator looks the field up afresh, so this reads the editor reopened from the stored
  // reply, not the one typed into above.
  expect(await text.innerText()).toBe('今天有桂花吐司🍞')
  expect(await text.locator('span').getAttribute('style')).toBe('color: rgb(224, 62, 45);')
  await page.locator('img.asset-image').waitFor()
  // Without changes, leaving asks no question.
  await press(program, '返回')
  await rows.waitFor()
})

journey('tags are sorted by the pointer and by the keyboard', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openSettings(program, '顾客标签')
  const names = () => page.locator('.material-rows tbody td:nth-child(3)').allInnerTexts()
  await expect.poll(names).toEqual(['老顾客', '新顾客', '企业客户', '会员'])
  const row = (name: string) => page.getByRole('row', { name })
  // 老顾客 is dragged down from first place onto the third row and takes that place, so the two it
  // passes move up by one.
  await row('老顾客').dragTo(row('企业客户'))
  const moved = ['新顾客', '企业客户', '老顾客', '会员']
  await expect.poll(names).toEqual(moved)
  await expect.poll(() => sent(program, 'PUT', '/materials/tag/order').length).toBe(1)

  const grip = row('会员').getByLabel('拖拽排序')
  // The grip can be disabled for a while after a move, and a disabled control takes no focus, so
  // wait for it before using the keys.
  await expect.poll(() => grip.isEnabled()).toBe(true)
  await grip.focus()
  // Space picks the tag up, two steps up take 会员 from fourth to second place, and Space drops it.
  for (const key of ['Space', 'ArrowUp', 'ArrowUp', 'Space']) await page.keyboard.press(key)
  // The total goes from 1 to 2: the keyboard move is stored once at the drop, not once for each
  // arrow key.
  await expect.poll(() => sent(program, 'PUT', '/materials/tag/order').length).toBe(2)
  // Leaving the category and coming back shows that the new order is kept beyond the list it was
  // made in.
  await press(program, '需求')
  await press(program, '顾客类型')
  await expect.poll(names).toEqual(['新顾客', '会员', '企业客户', '老顾客'])

  // Tags are found without a category, too, such as those of a deleted one.
  await press(program, '需求操作')
  await page.getByRole('menuitem', { name: '删除' }).click()
  await press(program, '删除')
  await said(program, '删除成功')
  await press(program, '全部')
  await row('烘焙课').waitFor()
  // The new tag is added while 全部 is chosen, so it must work with no single category selected.
  await press(program, '添加标签')
  await page.getByPlaceholder('请输入标签名称').fill('常客')
  await press(program, '确认')
  await row('常客').waitFor()
})
