/*
 * Plays journeys in which names repeat, accounts and tags vanish or answers get lost, and compares
 * the ids in the recorded requests with the names and numbers on the screen. Helpers open, copy
 * and confirm a mass message, and `told` reads back what the cloud has received, earlier requests
 * of the same journey included. Records change through orders to `cloud`, sometimes before a
 * screen opens and sometimes while it is open, so the place of an order among the steps is part of
 * what is tested.
 */
import { expect } from 'vitest'
import type { ChannelAccount } from '#common/channels/accounts.ts'
import type { RecordPage } from '#common/console/records.ts'
import { messagesOf, openConsole, openSettings } from '../console/moves.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/** Whom the cloud is told to write to, to answer and to connect is whom the screen has shown. */

const API = '/v1/private-customer'
/**
 * Which field is filled depends on the path: `q` for searches, `data` for records, `form` for
 * channel authorizations. The cast below checks nothing, so a field can be missing at run time.
 */
type Told = { q?: string; data: Record<string, unknown>; form: Record<string, unknown> }
/**
 * Matches by the beginning of the path, so `/conversations` also finds requests to paths below it.
 * Reading requests are left out, and the order is that of `cloud.requests`.
 */
const told = ({ cloud }: RunningProgram, path: string): Told[] =>
  cloud.requests.flatMap(({ method, path: to, body }) =>
    method !== 'GET' && to.startsWith(API + path) ? [body as Told] : [],
  )

/** Asks the cloud as the console does. Needs no open screen, so that screens find what was arranged before. */
const ask = (program: RunningProgram, method: 'GET' | 'POST', path: string, body?: unknown) =>
  program.call('privateCustomerRequest', { method, path: `${API}${path}`, body }) as Promise<RecordPage>
/**
 * Looks at the first 100 channels and gives the ids in the order of that page, or an empty list if
 * no channel is on the platform.
 */
const channelsOn = async (program: RunningProgram, platform: string) =>
  (await ask(program, 'GET', '/records/channel?limit=100&offset=0')).items.flatMap(({ id, data }) =>
    data.platform === platform ? [id] : [],
  )

/** Opens a mass message to the shop's WeCom customers, without recipients yet. */
async function writeToCustomers(program: RunningProgram, text: string) {
  const { page } = program
  await openSettings(program, '企微群发任务')
  await press(program, '新增任务')
  await page.getByLabel('任务名称').fill(text)
  await press(program, '请选择账号')
  // check() fails if several boxes fit the pattern, so the shop has to have a single account with
  // 企微 in its name.
  await page.getByLabel(/企微/).check()
  await page.keyboard.press('Escape')
  await press(program, '添加内容')
  await page.getByRole('menuitem', { name: '文本内容' }).click()
  // The text also serves as the task's name, by which `copy` finds it again.
  await page.getByPlaceholder('请输入群发文本内容').fill(text)
}
/**
 * Needs the task list on the screen. It ends with the copy open in the editor and nothing saved
 * yet.
 */
async function copy(program: RunningProgram, task: string) {
  await press(program, `操作 ${task}`)
  await program.page.getByRole('menuitem', { name: '复制' }).click()
}
/**
 * Ends with the click on 发送 and awaits no outcome, so journeys that lose the answer can use it as
 * well. The question has to name the recipients in the words given.
 */
async function confirm(program: RunningProgram, recipients: string) {
  await press(program, '保存')
  const question = program.page.getByRole('alertdialog')
  await question.getByText(`将立即发送给${recipients}，发出后不能撤回`).waitFor()
  await question.getByRole('button', { name: '发送' }).click()
}
/**
 * For a send that is expected to succeed: it also waits for the message about the submitted task.
 */
async function send(program: RunningProgram, recipients: string) {
  await confirm(program, recipients)
  await said(program, '任务已提交，等待渠道回执')
}

hurriedJourney('a mass message goes to as many customers as it says', patient, async ({ program }) => {
  const { page, cloud } = program
  const boxes = page.getByRole('dialog').getByRole('checkbox')
  await writeToCustomers(program, '周六上桂花吐司')
  await press(program, '指定用户')
  await press(program, '加载更多联系人')
  await press(program, '请选择要群发的用户')
  // A hundred contacts come with the opening and another hundred with 加载更多联系人.
  await expect.poll(() => boxes.count()).toBe(200)
  // Two of the three lie beyond the first hundred, so after the reload they are chosen without
  // being in the loaded list.
  for (const place of [0, 150, 151]) await boxes.nth(place).check()
  await page.keyboard.press('Escape')
  await send(program, '所选的 3 位顾客')

  // Another day only the first customers have a name here.
  await page.reload()
  await openSettings(program, '企微群发任务')
  await copy(program, '周六上桂花吐司')
  await press(program, '请选择要群发的用户：已选3项')
  // Waits for the shorter list, whose first two boxes are swapped next: 0 goes and 1 comes, while
  // 150 and 151 stay. That makes three recipients again, two of them the same as before.
  await expect.poll(() => boxes.count()).toBe(100)
  await boxes.nth(0).uncheck()
  await boxes.nth(1).check()
  await page.keyboard.press('Escape')
  await send(program, '所选的 3 位顾客')
  const recipients = told(program, '/records/mass_send').map(({ data }) => data.customer_ids as string[])
  expect(recipients.map(({ length }) => length)).toEqual([3, 3])
  expect(recipients[1]?.filter(id => recipients[0]?.includes(id))).toHaveLength(2)

  // Nothing goes out from an account that a colleague has deleted since.
  await copy(program, '周六上桂花吐司')
  cloud.order({ do: 'colleague', kind: 'channel', record: '企微 · 店长小满', action: 'delete' })
  // The changed label shows that the open form has heard of the deletion before 保存 is pressed.
  await button(program, '请选择账号：账号已失效').waitFor()
  await press(program, '保存')
  await said(program, '请选择渠道账号')
  // The two sends from before are still the only ones.
  expect(told(program, '/records/mass_send')).toHaveLength(2)
})

hurriedJourney('among customers and tags of one name the meant one is chosen', patient, async ({ program }) => {
  const { page, cloud } = program
  // Without `exact`, 张先生 would also fit 张先生（13800001111）.
  const box = (name: string) => page.getByRole('dialog').getByRole('checkbox', { name, exact: true })
  const channel_ids = await channelsOn(program, 'wecom')
  const contacts = async (offset: number, limit: number) =>
    (await ask(program, 'POST', '/outreach/contacts', { channel_ids, q: '', offset, limit })).items
  // The ids have to be read before the renaming, since the names don't tell the customers apart
  // afterwards. The second of these two is the one meant to get the message.
  const items = await contacts(0, 2)
  const [later] = await contacts(200, 1)
  const rename = { do: 'colleague', rename: '张先生' } as const
  // Two get the same name with different numbers; the third gets the name alone, so its label has
  // no brackets.
  cloud.order({ ...rename, kind: 'customer', record: String(items[0]?.name), data: { phone: '13800001111' } })
  cloud.order({ ...rename, kind: 'customer', record: String(items[1]?.name), data: { phone: '13900002222' } })
  cloud.order({ ...rename, kind: 'contact', record: String(later?.name) })
  // These two share a name and get no number here, which makes them the pair that can't be told
  // apart.
  for (const { name } of await contacts(201, 2))
    cloud.order({ do: 'colleague', kind: 'contact', record: String(name), rename: '王小姐' })
  // Makes a second tag called 会员, which the picker has to show with its group in brackets.
  cloud.order({ do: 'colleague', kind: 'tag', record: '已成交', rename: '会员' })

  await writeToCustomers(program, '张先生的蛋糕好了')
  await press(program, '添加条件')
  await press(program, '请选择标签')
  await box('会员（跟进）').waitFor()
  await page.keyboard.press('Escape')
  await press(program, '指定用户')
  await press(program, '请选择要群发的用户')
  await box('张先生（13800001111）').waitFor()
  await box('张先生（13900002222）').check()
  // The third one is on a page that hasn't been loaded.
  await box('张先生').waitFor()
  await page.keyboard.press('Escape')
  await button(program, '请选择要群发的用户：张先生（13900002222）').waitFor()

  // Nothing tells these apart, which is said.
  await press(program, '按条件筛选')
  await press(program, '指定用户')
  const note = page.getByText('可能有同名的，请核对')
  // Read while only the 张先生 with a number is chosen, which needs no warning.
  expect(await note.count()).toBe(0)
  await page.getByLabel('搜索联系人').fill('王小姐')
  // The button's name also holds the present choice, so just its beginning can be matched.
  await press(program, /^请选择要群发的用户/)
  await box('王小姐').first().check()
  await note.waitFor()
  // A look at the conditions leaves the choice as it was, and a customer that the search has found can be unticked.
  await page.keyboard.press('Escape')
  await press(program, '按条件筛选')
  await press(program, '指定用户')
  await press(program, /^请选择要群发的用户/)
  await box('王小姐').first().uncheck()
  await note.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  // What the shop knows of a name is asked once, not at every opening.
  const searched = told(program, '/customers/search').map(({ q }) => q)
  // A set drops repeats, so the two lists differ as soon as one name has been searched for twice.
  expect(searched).toEqual([...new Set(searched)])
  await send(program, '所选的 1 位顾客')
  // The 王小姐 ticked in between is gone again, which leaves the id of the second customer alone.
  expect(told(program, '/records/mass_send').map(({ data }) => data.customer_ids)).toEqual([[items[1]?.id]])
})

hurriedJourney('of two accounts or colleagues of one name the meant one is chosen', patient, async ({ program }) => {
  const { page, cloud } = program
  // Ids are taken while the names are still distinct; the expectations below compare with them.
  const [redbook] = await channelsOn(program, 'xiaohongshu')
  const { items: members } = await ask(program, 'GET', '/team/members?limit=100&offset=0')
  const meant = members.find(({ name }) => name === '周周')
  const colleague = { do: 'colleague', name: '周周' } as const
  // Gives the 小红书 account the name of the 抖音 one, so the platform in brackets is what sets them
  // apart.
  cloud.order({ ...colleague, kind: 'channel', record: '小红书 · 小满烘焙', rename: '抖音 · 小满面包房' })
  // The first 阿南 has to be changed before 周周 takes the name; the other way round, 阿南 would fit two
  // records.
  cloud.order({ ...colleague, kind: 'member', record: '阿南', data: { phone: '138****1111', online: true } })
  const phone = '139****2222'
  cloud.order({ ...colleague, kind: 'member', record: '周周', rename: '阿南', data: { phone, online: true } })
  const box = (name: string) => page.getByRole('checkbox', { name, exact: true })

  await openSettings(program, '自动化列表')
  await page.getByRole('button', { name: /生效/ }).first().click()
  const scope = page.getByRole('dialog', { name: '设置生效范围' })
  await press(program, '选择渠道（最多100个）：企微 · 店长小满')
  await box('企微 · 店长小满').uncheck()
  // Picking the 抖音 account of the same name by mistake would send another id than `redbook`.
  await box('抖音 · 小满面包房（小红书）').check()
  await page.keyboard.press('Escape')
  await scope.getByRole('button', { name: '确定' }).click()
  await said(program, '生效范围已保存')

  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await press(program, '工作范围')
  await press(program, /^接待渠道：/)
  // Here the wrong one is taken out instead, and the 小红书 account has to be what remains.
  await box('抖音 · 小满面包房（抖音）').uncheck()
  await page.keyboard.press('Escape')
  await press(program, '保存')
  await said(program, '已保存')
  // The outer list also says that one request was made for each of the two kinds.
  for (const kind of ['automation', 'staff'])
    expect(told(program, `/records/${kind}`).map(({ data }) => data.channel_ids)).toEqual([[redbook]])

  cloud.order({ do: 'customer', name: '赶路的人', text: '在吗', account: 'wecom' })
  await press(program, '对话')
  await page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name: '赶路的人' }).click()
  await press(program, '转接')
  await page.getByRole('menuitem', { name: '阿南（139****2222）' }).click()
  await said(program, '已转接给阿南（139****2222）')
  // Compares the latest request, so earlier ones under this path don't matter. 阿南（139****2222）is
  // the member who was called 周周 when `meant` was looked up.
  expect(told(program, '/conversations').at(-1)).toMatchObject({ action: 'assign', member_id: meant?.id })

  await openSettings(program, '团队信息')
  await press(program, '转让')
  await page.getByLabel('新的超级管理员').selectOption('阿南（139****2222）')
  await press(program, '确定')
  await said(program, '转让成功，你的角色权限已变成「普通用户」')
  expect(told(program, '/team/operations')).toMatchObject([{ action: 'transfer', member_id: meant?.id }])
})

hurriedJourney('who is left out by a tag gets nothing after the tag is gone', patient, async ({ program }) => {
  const { page, cloud } = program
  await writeToCustomers(program, '新客半价')
  await press(program, '添加条件')
  // With an excluding condition a vanished tag is dangerous: dropping it silently would widen the
  // audience to those who were to be left out.
  await page.getByLabel('条件运算 1').selectOption({ label: '不包含' })
  await press(program, '请选择标签')
  await page.getByLabel('会员', { exact: true }).check()
  await page.keyboard.press('Escape')
  // The tags can't be checked at the first 保存, so nothing may go out. The second try gets its
  // answer and sends.
  cloud.order({ do: 'lose', when: 'before', method: 'GET', path: `${API}/outreach/resources` })
  await press(program, '保存')
  await said(program, '标签暂时无法核对，任务没有发送，请稍后重试')
  await send(program, '所有符合条件的顾客')

  await copy(program, '新客半价')
  cloud.order({ do: 'colleague', kind: 'tag', record: '会员', action: 'delete' })
  // The texts just name the two rounds. In the first the tag is deleted under the open form, in
  // the second the copy is made after the deletion; both have to refuse the save, and the form is
  // left without saving.
  for (const _ of ['the tag went while the form was open', 'it was gone before']) {
    await press(program, '保存')
    await said(program, '“顾客标签”条件里有标签已失效，请换掉它或删除这个条件')
    await button(program, '请选择标签：标签已失效').waitFor()
    await press(program, '企微群发任务')
    await press(program, '不保存，继续')
    await copy(program, '新客半价')
  }
  // This is the send from before the deletion; neither copy has added one.
  expect(told(program, '/records/mass_send')).toHaveLength(1)

  // What may have been sent can still be asked about, whatever has become of its tag.
  await press(program, '请选择标签：标签已失效')
  // The vanished tag is still ticked under its substitute label and has to be taken out before
  // another can stand alone.
  await page.getByLabel('标签已失效', { exact: true }).click()
  await page.getByLabel('老顾客', { exact: true }).check()
  await page.keyboard.press('Escape')
  // The task arrives and its answer is lost, so asking again has to find it and not create a
  // second.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/mass_send` })
  await confirm(program, '所有符合条件的顾客')
  await button(program, '查询原保存请求').waitFor()
  // A new save would now be refused because of the tag. The query has to go through all the same,
  // since it concerns a request made earlier.
  cloud.order({ do: 'colleague', kind: 'tag', record: '老顾客', action: 'delete' })
  await button(program, '请选择标签：标签已失效').waitFor()
  await press(program, '查询原保存请求')
  await press(program, '继续查询')
  await button(program, '操作 新客半价 副本').waitFor()
  // Two rows of this name would mean that the query had sent the message again.
  expect(await button(program, '操作 新客半价 副本').count()).toBe(1)
})

hurriedJourney('a message that never left goes out later only if the user says so', patient, async ({ program }) => {
  const { page, cloud } = program
  // Counts attempts, including one that was lost on its way.
  const sent = () => told(program, '/records/mass_send').length
  const question = page.getByRole('alertdialog', { name: '查询原保存请求' })
  await writeToCustomers(program, '今晚八点前半价')

  // Who lacks no words in his name is everybody.
  await press(program, '添加条件')
  await page.getByLabel('条件字段 1').selectOption({ label: '顾客姓名' })
  await page.getByLabel('条件运算 1').selectOption({ label: '不包含' })
  // The value is left empty. An empty text is in no way missing from a name, so the form has to
  // ask for one and not send.
  await press(program, '保存')
  await said(program, '“顾客姓名”条件还没有填写，请填写或删除这个条件')
  await press(program, '删除条件')
  expect(sent()).toBe(0)

  // Lost before the cloud acts on it, so continuing the query really sends the message now. That
  // is why the question names the recipients once more.
  cloud.order({ do: 'lose', when: 'before', method: 'POST', path: `${API}/records/mass_send` })
  await confirm(program, '所有符合条件的顾客')
  await press(program, '查询原保存请求')
  await question.getByText('如果原请求没有送达，消息将立即发送给所有符合条件的顾客，发出后不能撤回').waitFor()
  await question.getByRole('button', { name: '取消' }).click()

  // Enter on the leaving question, and then on this one, sends nothing, either.
  await goTo(program, '海报获客')
  const leaving = page.getByRole('dialog', { name: '有未保存的更改' })
  await leaving.waitFor()
  // The first Enter brings up the question about the query, the second closes it without sending.
  await page.keyboard.press('Enter')
  await question.waitFor()
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'detached' })
  // The one attempt is the lost request, so neither 取消 nor the two Enters have sent another.
  expect(sent()).toBe(1)
  await leaving.getByRole('button', { name: '保存后，继续' }).click()
  await question.getByRole('button', { name: '继续查询' }).click()
  await said(program, '任务已提交，等待渠道回执')
  // The lost attempt and the one the user has agreed to.
  expect(sent()).toBe(2)
})

hurriedJourney('a plan writes to strangers only after the user has said so', patient, async ({ program }) => {
  const { page } = program
  const question = page.getByRole('alertdialog', { name: '创建计划' })
  // Gives the text of the focused element. It is polled below because the focus moves some time
  // after a key press.
  const focused = () => page.locator(':focus').textContent()
  await openSettings(program, '自动触达')
  await press(program, '新建计划')
  await page.getByLabel('名称', { exact: true }).fill('可颂上新')
  await page.getByLabel('渠道账号').selectOption({ label: '抖音 · 小满面包房' })
  // A recommended text follows the plan's type and its audience; the user's own stays.
  const text = page.getByLabel('消息内容')
  await text.fill('可颂上新了')
  await press(program, '直播')
  // The user's own text outlasts the change of type; from 使用推荐话术 on, the text is a recommended one
  // and changes with the audience.
  expect(await text.inputValue()).toBe('可颂上新了')
  await press(program, '使用推荐话术')
  await page.getByLabel('目标人群').selectOption({ index: 1 })
  expect(await text.inputValue()).toContain('青睐')
  // Back to the first audience and then to 短视频, so the plan sent at the end has to carry the text
  // for this pair.
  await page.getByLabel('目标人群').selectOption({ index: 0 })
  await press(program, '短视频')
  await press(program, '确定')
  await question.getByText('创建后，“抖音 · 小满面包房”会自动私信高意向评论用户，发出后不能撤回').waitFor()

  // After the mouse's back button, Enter on the leaving question only asks again.
  await page.goBack()
  // Enter on 保存后，继续 opens the question with the focus on 取消, and Enter there leads back. Pressing
  // Enter repeatedly therefore can't create a plan.
  await expect.poll(focused).toBe('保存后，继续')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('取消')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('保存后，继续')
  await page.keyboard.press('Escape')
  expect(told(program, '/records/auto_reach')).toHaveLength(0)

  await press(program, '确定')
  await question.getByRole('button', { name: '创建' }).click()
  await said(program, '计划已提交，等待渠道回执')
  const plans = told(program, '/records/auto_reach').map(({ data }) => data)
  expect(plans).toMatchObject([{ plan_type: 'short_video', content: expect.stringContaining('在评论区咨询') }])
})

hurriedJourney('the AI answers while its switch says so, pressed on any tab', patient, async ({ program }) => {
  const { page, cloud } = program
  // True as soon as one message in the customer's conversation comes from the assistant.
  const isAnswered = async (customer: string) =>
    (await messagesOf(program, customer)).some(({ role }) => role === 'assistant')
  await openConsole(program)
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await press(program, '智能任务')
  // The customer who is to get no answer writes first. Once the second one has been answered, the
  // first has had at least as much time, so the check for silence doesn't come too early.
  for (const [enabled, customer] of [
    [false, '夜里的人'],
    [true, '早上的人'],
  ] as const) {
    await page.getByRole('switch', { name: '接待' }).setChecked(enabled)
    await press(program, '保存')
    // The button goes away when the setting is saved; a customer who wrote before that could still
    // meet the old one.
    await button(program, '保存').waitFor({ state: 'detached' })
    cloud.order({ do: 'customer', name: customer, text: '吐司还有吗', account: 'douyin' })
  }
  await expect.poll(() => isAnswered('早上的人')).toBe(true)
  expect(await isAnswered('夜里的人')).toBe(false)
})

hurriedJourney('the account that is connected is the one that the dialog shows', patient, async ({ program }) => {
  const { page } = program
  await openSettings(program, '新媒体平台')
  await press(program, '新增授权')
  await page.getByRole('button', { name: /接入个人微信/ }).click()
  await press(program, '从视频号关联授权')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('radio', { name: '小满的烤箱' }).check()
  await dialog.getByLabel('搜索账号名称').fill('另一家店')
  // The search fits no other account, and the chosen one stays in view: what 关联授权 will connect can
  // be seen.
  expect(await dialog.getByRole('radio').count()).toBe(1)
  await dialog.getByRole('radio', { name: '小满的烤箱', checked: true }).waitFor()
  await press(program, '关联授权')
  await said(program, '授权成功')
  const { items } = (await program.call('privateCustomerRequest', {
    method: 'GET',
    path: `${API}/records/channel?limit=100&offset=0`,
  })) as RecordPage<ChannelAccount>
  const connected = told(program, '/channel-authorizations').map(({ form }) => form.channel_id)
  // Compares name and platform, since an account of this name on another platform would be the
  // wrong one.
  expect(connected).toEqual(
    items.flatMap(({ id, name, data }) => (name === '小满的烤箱' && data.platform === 'wx_video' ? [id] : [])),
  )
})
