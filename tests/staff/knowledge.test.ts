/*
 * Drives two journeys through the knowledge pages in a real browser page, while `cloud.order`
 * makes single requests lose their answer or lets a colleague write in between. The first makes a
 * knowledge base, links an AI employee, and then imports, downloads and deletes one CSV under the
 * same name. The second works on the reference notes and the learning switches. Each step builds
 * on what the one before left in the lists, so the steps can't be reordered. An order is placed
 * right before the press whose request it has to hit.
 */
import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, openTab, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const API = '/v1/private-customer'

async function openKnowledge(program: RunningProgram) {
  await program.signIn()
  await program.page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '知识与素材')
}
const choose = ({ page }: RunningProgram, entry: string) => page.getByRole('menuitem', { name: entry }).click()
/**
 * The file is read anew on each call, so a poll sees a download that is still being written.
 * Hashing raw bytes also shows a changed encoding or line ending.
 */
const digest = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex')

journey('a price list goes into a space once, and comes out as it was', patient, async ({ program }) => {
  const { page, cloud, home, dialogs } = program
  await openKnowledge(program)
  await press(program, /^创建知识库/)
  const name = page.getByLabel('知识库名称*')
  // 161 is one more than the 160 the message allows. The dialog stays open after the refusal, so
  // the next fill goes into the same field.
  await name.fill('长'.repeat(161))
  await press(program, '确定')
  await said(program, '知识库名称最多160字')
  await name.fill('价目与问答')
  const accessChecks = () => cloud.requests.filter(({ path }) => path === `${API}/capabilities`).length
  const before = accessChecks()
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/records/knowledge_space` })
  await press(program, '确定')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  // The list of knowledge bases is refreshed after a lost answer: the new one is there, and isn't created twice.
  await page.getByRole('button', { name: '打开价目与问答', includeHidden: true }).waitFor()
  // The access check isn't repeated: on a bad line it would fail and hide the dialog.
  expect(accessChecks()).toBe(before)
  await press(program, '确定')
  await button(program, '打开价目与问答').waitFor()
  expect(await button(program, '打开价目与问答').count()).toBe(1)

  await press(program, '价目与问答操作')
  await choose(program, '关联 AI')
  const field = page.getByRole('combobox', { name: '关联 AI 员工' })
  await field.click()
  await field.press('ArrowDown')
  await field.press('Enter')
  await said(program, '已选择 1 个 AI 员工')
  await field.press('Escape')
  await press(program, '确定')
  const card = page.getByRole('article').filter({ hasText: '价目与问答' })
  await card.getByRole('img').waitFor()

  await press(program, '打开价目与问答')
  await said(program, '暂无知识')
  await press(program, '新增知识')
  await choose(program, '导入表格文件')
  const file = join(home, '价目表.csv')
  writeFileSync(file, '名称,价格\n海盐可颂,18元\n')
  const picker = page.locator('input[type=file]')
  // package.json is sure to exist in the working directory and is no table file, so the refusal
  // comes from the page and not from a missing path.
  await picker.setInputFiles(join(process.cwd(), 'package.json'))
  await said(program, '文件格式、内容或大小不符合要求')
  await picker.setInputFiles(file)
  // The first save reaches the cloud but its answer is lost, so the second save repeats it. A
  // total of 1 proves the repeat added no second document.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/knowledge-spaces/<id>/documents` })
  await press(program, '保存')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await press(program, '保存')
  await said(program, '保存成功')
  await said(program, '共1条记录')

  const kept = join(home, '存档.csv')
  // The target already has other content, so equal digests later can only come from the download
  // replacing it.
  writeFileSync(kept, '旧')
  // The save dialog's answer is laid ready before the click that asks for it. Null stands for a
  // dialog closed without a path, and the next download has to work after that.
  const download = async (to: string | null) => {
    await dialogs.answer('save', to)
    await press(program, '价目表.csv操作')
    await choose(program, '下载')
  }
  await download(null)
  await download(kept)
  await expect.poll(() => digest(kept)).toBe(digest(file))

  // An upload whose answer was lost and that was then deleted isn't mistaken for the next one.
  const remove = async () => {
    // The wait for the empty list at the end means this works only while the file is the single
    // document there.
    await press(program, '价目表.csv操作')
    await choose(program, '删除')
    await press(program, '确认删除')
    await said(program, '暂无知识')
  }
  // Stops at the press and waits for nothing, because the callers expect different ends: an alert,
  // a new row or the question about the same name.
  const importAgain = async () => {
    await press(program, '新增知识')
    await choose(program, '导入表格文件')
    await picker.setInputFiles(file)
    await press(program, '保存')
  }
  await remove()
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/knowledge-spaces/<id>/documents` })
  await importAgain()
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await press(program, '取消')
  // This finds a row although the import was cancelled, since only the answer was lost. The import
  // after it has the same name and bytes and must still make a new document.
  await remove()
  await importAgain()
  await button(program, '价目表.csv操作').waitFor()

  // The AI would go on answering by last month's list of the same name.
  const price = async (yuan: number) => {
    writeFileSync(file, `名称,价格\n海盐可颂,${yuan}元\n`)
    await importAgain()
  }
  const older = page.getByRole('alertdialog', { name: '已有同名资料' })
  await price(20)
  await older.getByText('旧的“价目表.csv”还在，AI 员工可能仍按旧内容回答。').waitFor()
  // It closes by itself once the old one is gone, also if no answer has said so.
  cloud.order({ do: 'lose', when: 'after', method: 'DELETE', path: `${API}/records/knowledge_document/<id>` })
  await press(program, '删除旧的')
  await older.waitFor({ state: 'detached' })
  await said(program, '共1条记录')
  // `kept` still holds the 18 yuan list here, so the digests agree only if the 20 yuan one is what
  // remained.
  await download(kept)
  await expect.poll(() => digest(kept)).toBe(digest(file))
  // One list is there, so 22 brings the question, and keeping both makes two. With 24 there are
  // two older ones, so a message comes in place of the question, and the total is three.
  await price(22)
  await press(program, '两份都保留')
  await older.waitFor({ state: 'detached' })
  await said(program, '共2条记录')
  await price(24)
  await said(program, '还有 2 份旧的“价目表.csv”，请在列表中删除不需要的。')
  await said(program, '共3条记录')
  expect(await older.count()).toBe(0)
})

journey('what notes are about is learnt, corrected, and never saved over a colleague', patient, async ({ program }) => {
  const { page, cloud } = program
  await openKnowledge(program)
  await openTab(program, '参考知识')
  await press(program, '添加参考知识')
  await press(program, '确定')
  await said(program, '请填写知识名称、账号、笔记卡片和知识描述')
  await page.keyboard.press('Escape')

  await press(program, '自动学习')
  await press(program, '全部开启')
  await page.keyboard.press('Escape')
  const question = page.getByRole('dialog', { name: '有未保存的更改' })
  await question.getByRole('button', { name: '保存后，继续' }).click()
  await question.waitFor({ state: 'detached' })
  // What the learning yields isn't known beforehand, so a row is found by its AI mark and its
  // title is read from the first cell for the later steps.
  const learnt = page.getByRole('row').filter({ has: page.getByRole('img', { name: '本描述由 AI 生成' }) })
  await learnt.first().waitFor()
  const title = await learnt.first().getByRole('cell').first().innerText()

  await press(program, `操作${title}`)
  await choose(program, '编辑')
  const text = page.getByLabel('知识描述')
  await text.fill('周末两点以后才有')
  cloud.order({ do: 'colleague', kind: 'reference', record: title, data: { description: '同事写的' } })
  // Waiting for the colleague's text makes sure their change is in before the confirm, which must
  // then be refused with the typed text kept.
  await page.getByText('同事写的').waitFor()
  await press(program, '确定')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  expect(await text.inputValue()).toBe('周末两点以后才有')
  await press(program, '取消')
  await press(program, `操作${title}`)
  await choose(program, '编辑')
  await text.fill('周末两点以后才有')
  await press(program, '确定')
  await page.getByRole('cell', { name: '周末两点以后才有' }).waitFor()

  // After a refusal the newest switches are shown, and the earlier choice doesn't overwrite them.
  await press(program, '自动学习')
  await press(program, '全部关闭')
  cloud.order({ do: 'colleague', kind: 'reference_learning', record: '' })
  // The alert of the first round may still stand in the second, so each round also waits until the
  // button is no longer busy. Confirming twice shows that insisting doesn't get past the refusal.
  for (const _ of [1, 2]) {
    await press(program, '确定')
    await page.getByRole('dialog').getByRole('alert').waitFor()
    await expect.poll(() => button(program, '确定').getAttribute('aria-busy')).toBeNull()
  }
  await press(program, '取消')
  await press(program, '自动学习')
  await page.getByRole('switch', { checked: true }).first().waitFor()
  await press(program, '全部关闭')
  await press(program, '确定')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})
