/*
 * Follows one task from the library to a staff member, into a customer's chat and on to its
 * deletion, while requests get lost and a colleague changes the same records. The orders to the
 * cloud come before the clicks they affect, so their place in the sequence matters. The first half
 * proves that a repeated request makes one task; the second half relies on that task's row and
 * keyword.
 */
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, openTab, press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const API = '/v1/private-customer'
/**
 * Paths are matched by their beginning, so a request with an id or a query after it counts too;
 * the result keeps the order in which they were recorded.
 */
const sent = ({ cloud }: RunningProgram, method: string, path: string) =>
  cloud.requests.filter(request => request.method === method && request.path.startsWith(API + path))
const menu = async (program: RunningProgram, opener: string, entry: string | RegExp) => {
  await press(program, opener)
  await program.page.getByRole('menuitem', { name: entry }).click()
}
async function openTasks(program: RunningProgram) {
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await press(program, '智能任务')
}

journey('a task of the library is made once, and a staff member follows it', patient, async ({ program }) => {
  const { page, cloud } = program
  const dialog = page.getByRole('dialog')
  const row = (name: string) => page.getByRole('row', { name })
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '知识与素材')
  await openTab(program, '智能任务')
  await press(program, '新建智能任务')
  await dialog.getByLabel('任务名称').fill('桂花季')
  // A click outside the sheet doesn't discard what was typed.
  await page.mouse.click(300, 400)
  await press(program, '批量添加')
  // A blank line and a repeat of 桂花 with spaces round it: there are just two distinct words in
  // these four lines.
  await page.getByLabel('文本录入输入框').fill('桂花\n\n 桂花 \n新品')
  await press(program, '导入')
  // What belongs to another choice is there again with it.
  const trigger = dialog.getByLabel('触发消息类型')
  const scene = dialog.getByLabel('选择意图场景')
  const definition = dialog.getByRole('group', { name: '场景定义' }).getByRole('textbox')
  await trigger.selectOption('intent')
  await scene.selectOption('自定义')
  await definition.fill('顾客想订生日蛋糕')
  await scene.selectOption('顾客表示要加客服微信')
  await definition.getByText('顾客说：加你微信').waitFor()
  await trigger.selectOption('image')
  await press(program, '描述图片特征')
  const feature = dialog.getByRole('group', { name: '图片特征' }).getByRole('textbox')
  await feature.fill('一张蛋糕的照片')
  await press(program, '所有图片')
  await press(program, '描述图片特征')
  await press(program, '查看额度')
  await page.getByRole('dialog', { name: '有未保存的更改' }).getByRole('button', { name: '关闭' }).click()
  expect(await feature.innerText()).toBe('一张蛋糕的照片')
  await trigger.selectOption('intent')
  await scene.selectOption('自定义')
  await definition.getByText('顾客想订生日蛋糕').waitFor()
  await trigger.selectOption('keyword')
  await dialog.getByLabel('消息内容类型').selectOption('text')
  await dialog.getByLabel('指定文本').fill('桂花酥这周上架，要留一盒吗？')
  // The answer is lost after the cloud has handled the request, so the task exists although the
  // dialog shows an error. The second 确定 repeats the request with the same key: two requests, one
  // distinct key, one row.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/smart_task` })
  await press(program, '确定')
  await dialog.getByRole('alert').waitFor()
  await press(program, '确定')
  await dialog.waitFor({ state: 'detached' })
  await expect.poll(() => row('桂花季').count()).toBe(1)
  const keys = sent(program, 'POST', '/records/smart_task').map(({ key }) => key)
  expect([keys.length, new Set(keys).size]).toEqual([2, 1])

  // Other unsaved changes of the staff member stay unsaved, and leaving the page asks about them.
  await openTasks(program)
  const reception = page.getByRole('switch', { name: '接待' })
  await reception.click()
  cloud.order({ do: 'colleague', kind: 'smart_task', record: '互相关注', data: { staff_ids: [] } })
  await menu(program, '添加任务', /添加公共任务/)
  // A task that a colleague has unlinked can be linked again.
  await dialog.getByLabel('选择互相关注').click()
  await dialog.getByLabel('选择桂花季').check()
  // The colleague's change comes between selection and confirmation. The first 确认 is answered with
  // an alert and the new text; the second one accepts what is now shown.
  cloud.order({ do: 'colleague', kind: 'smart_task', record: '桂花季', data: { text: '桂花酥售完了' } })
  await press(program, '确认')
  await dialog.getByRole('alert').waitFor()
  await dialog.getByText('桂花酥售完了').waitFor()
  await press(program, '确认')
  await dialog.waitFor({ state: 'detached' })
  await row('桂花季').getByText('公共', { exact: true }).waitFor()
  expect(await reception.isChecked()).toBe(false)
  await press(program, '对话')
  // Drops the switched-off 接待, so the customer whose message contains 桂花 is still answered, with
  // the colleague's text.
  await press(program, '不保存，继续')
  cloud.order({ do: 'customer', name: '赶路的人', text: '桂花酥还有吗', account: 'douyin' })
  await page.getByRole('region', { name: '聊天列表' }).getByRole('button', { name: '赶路的人' }).click()
  await page.getByRole('list', { name: '对话内容' }).getByText('桂花酥售完了').waitFor()

  await openTasks(program)
  await reception.click()
  await menu(program, '桂花季操作', '查看')
  await press(program, '去编辑')
  await press(program, '保存后，继续')
  await dialog.getByLabel('指定文本').waitFor()
  // Arrays must have equal length in `toMatchObject`, so this also proves that linking the task
  // sent no PUT for a staff record.
  expect(sent(program, 'PUT', '/records/staff')).toMatchObject([{ body: { data: { enabled: false } } }])
  await dialog.getByLabel('指定文本').fill('桂花酥下周再来')
  await press(program, '确定')
  await row('桂花季').getByText('桂花酥下周再来').waitFor()
  // A failed reload after the deletion neither closes the workbench nor leaves the old list.
  for (const path of ['/capabilities', '/smart-tasks'])
    cloud.order({ do: 'lose', when: 'before', method: 'GET', path: API + path })
  await menu(program, '桂花季操作', '删除')
  // The row of another task shows that the workbench is still there, and it is looked for again
  // once the deleted row is gone, as a reload could come in between.
  await button(program, '发本周价目操作').waitFor()
  await expect.poll(() => row('桂花季').count()).toBe(0)
  await button(program, '发本周价目操作').waitFor()
})
