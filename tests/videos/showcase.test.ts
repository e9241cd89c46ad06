import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { addBrandImage, button, goTo, hurryPage, openTab, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'

hurriedJourney(
  'the script of a showcase offers no speech, and loses what it has of it',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await hurryPage(program)
    for (const name of ['门头', '可颂', '面包']) await addBrandImage(program, name, 'product', 'shop.jpg')
    await goTo(program, '商品视频')
    await openTab(program, '商品展示')
    await page.getByLabel('选择商品图片').setInputFiles(join(samples, 'shop.jpg'))

    // The library opens without the picture that was taken before, and none is taken after "取消".
    const taken = (count: number) => button(program, `移除图片 ${count}`).waitFor()
    async function choose(name: string) {
      await press(program, '从图片资料选择')
      await press(program, name)
      expect(await page.getByRole('dialog').locator('[aria-pressed=true]').count()).toBe(1)
      await press(program, '使用图片')
    }
    await choose('门头')
    await taken(2)
    const reading = cloud.order({ do: 'delay', path: '/v1/brand-assets', times: 'all' })
    await choose('可颂')
    await press(program, '取消')
    reading.end()
    await choose('面包')
    await taken(3)
    await press(program, '下一步：AI导演')
    const voice = page.getByLabel('镜头 1 声音方式')
    await voice.waitFor()
    // The dialog that showed the planning came with the screen, and hands the focus to it.
    await page.locator('h1:focus').waitFor()
    expect(await voice.locator('option:enabled').allInnerTexts()).toEqual(['无口播'])

    // A stored script may have speech from when it could still be chosen.
    await voice.locator('option').evaluateAll(all => {
      for (const option of all) option.removeAttribute('disabled')
    })
    await voice.selectOption('画外音')
    await said(program, '商品展示不安排口播，请切换商品口播类型')
    expect(await button(program, '确认脚本并生成视频').isDisabled()).toBe(true)
    await voice.selectOption('无口播')
    await press(program, '确认脚本并生成视频')
    await page.waitForURL(/creation-result/)
    const order = cloud.requests.findLast(({ path }) => path === '/v1/creation/jobs')
    expect(order?.body?.materials).toHaveLength(3)
    expect(order?.body).toMatchObject({ commerce: { director: { script: { shots: [{ voice: 'silent' }, {}, {}] } } } })
  },
)
