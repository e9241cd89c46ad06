/*
 * Covers the people who appear in videos: the consent of a person in a photo, and the platform's
 * own list of portraits. The first two journeys end in the same consent, once started from the
 * creation form and once from a failed work. The third checks the scroll position of the list.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { addSample, button, goTo, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

/** Picks the photo of a person for a store visit. */
async function pickPerson(program: RunningProgram) {
  const { page } = program
  await goTo(program, '探店引流')
  await press(program, '添加数字人形象')
  // The wait for the chooser begins before the press, since an event that fires earlier than its
  // listener would be missed.
  const chooser = page.waitForEvent('filechooser')
  await press(program, /上传人物照片/)
  await (await chooser).setFiles(join(samples, 'photo.jpg'))
  await page.getByRole('dialog', { name: '人物照片与形象授权' }).waitFor()
}

hurriedJourney(
  'a person agrees by a code that is made once, though its answer was lost and the program killed',
  patient,
  async ({ program }) => {
    const { cloud } = program
    await pickPerson(program)
    // Keeps the authorization at its scanning stage, so that it is still open when the program is
    // killed and the code can be shown again after the restart.
    const unscanned = cloud.order({ do: 'hold-jobs', kind: 'portrait_authorization', stage: 'scanning' })
    // The request reaches the cloud and its answer is dropped, so the program can't know whether
    // the authorization was made.
    const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/commerce/portrait-groups' })
    await press(program, '新增人物授权')
    await lost.met
    await said(program, '原授权请求结果待核实，请联系管理员查询，当前不会重复创建。')
    await program.kill()
    await program.startAgain()

    // Stops the second job at its comparing stage, which keeps the processing message on the
    // screen long enough to be checked.
    const hold = cloud.order({ do: 'hold-jobs', kind: 'portrait_look', stage: 'comparing' })
    await pickPerson(program)
    await press(program, '新增人物授权')
    await program.page.getByAltText('本人形象授权二维码').waitFor()
    unscanned.end()
    // The photo is submitted automatically afterwards.
    await said(program, '入库处理中')
    hold.end()
    await program.page.getByRole('dialog').waitFor({ state: 'detached' })
    await said(program, '✓ 本人已授权')
    // Two presses of the button, with a lost answer and a restart between them, must add up to one
    // job of each kind.
    expect(cloud.counts.jobsByKind).toEqual({ portrait_authorization: 1, portrait_look: 1 })
  },
)

hurriedJourney(
  'a video that failed for want of an agreement gets it from the works, and is edited again',
  patient,
  async ({ program }) => {
    const { page } = program
    const ask = (method: 'GET' | 'POST' | 'PUT', path: string, body?: object, idempotencyKey?: string) =>
      program.call('cloudRequest', { method, path, body, idempotencyKey })
    // The test chooses the id itself, 32 characters long, so the project's path is known before
    // the project is created.
    const id = 'd'.repeat(32)
    const asset_id = await addSample(program, 'photo', 'photo.jpg', '店长.jpg')
    const path = `/v1/creation/projects/${id}`
    await ask('POST', '/v1/creation/projects', { id, mode: 'store_visit', name: '早市探店' })
    const refs = [{ id: asset_id, role: 'person', name: '店长.jpg', width: 720, height: 960 }]
    // The draft is stored with the same picture in the person role that the order below uses, so
    // that editing the failed work again finds it in the form.
    await ask('PUT', path, { expected_version: 1, draft: { form: { refs, modelId: 'seedance' } } })
    const order = { project_id: id, mode: 'store_visit', model_id: 'seedance', prompt: '探店' }
    const materials = [{ asset_id, role: 'person' }]
    await ask('POST', '/v1/creation/jobs', { ...order, materials }, 'film-0001')
    // The order has to be listed as failed before the page opens the works, where its edit button
    // is looked for.
    await expect.poll(() => ask('GET', '/v1/works?status=failed')).toMatchObject({ total: 1 })

    await page.getByRole('link', { name: '我的作品' }).click()
    await press(program, '重新编辑早市探店')
    await page.getByRole('dialog', { name: '人物照片与形象授权' }).waitFor()
    await press(program, '新增人物授权')
    await said(program, '形象已授权并通过照片校验，请返回编辑后重新生成')
    await press(program, '返回编辑')
    await page.waitForURL(/store-visit/)
    await said(program, '✓ 本人已授权')
  },
)

hurriedJourney('the list of the platform’s people stays where it was scrolled', async ({ program }) => {
  const { page } = program
  await page.setViewportSize({ width: 1000, height: 700 })
  await goTo(program, '探店引流')
  await press(program, '添加数字人形象')
  await press(program, /^平台形象库/)
  // Reads the offset of the dialog's body, the element that scrolls here, not that of the page.
  const place = () => page.locator('.platform-portraits .dialog-body').evaluate(list => list.scrollTop)
  await press(program, '加载更多人物')
  await button(program, /^查看江澈/).waitFor()
  const before = await place()
  // Without this the comparison at the end would also hold for a list that was never scrolled, 0
  // against 0.
  expect(before).toBeGreaterThan(0)

  // `click()` would scroll the list first.
  await button(program, /^查看周屿/).dispatchEvent('click')
  await press(program, '返回人物列表')
  await button(program, /^查看周屿/).waitFor()
  expect(await place()).toBe(before)
})
