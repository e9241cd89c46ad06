import { join } from 'node:path'
import { test } from 'vitest'
import { takePictures } from '../tools/pictures.ts'
import { samples, startProgram } from '../support/program.ts'

test('look', { timeout: 180_000 }, async () => {
  const program = await startProgram()
  const { page, cloud } = program
  let n = 0
  const shot = async (name: string, small = false) => {
    void n++
    await page.screenshot({ path: `/tmp/s-${name}.png` })
    if (small) {
      await page.setViewportSize({ width: 1000, height: 700 })
      await page.waitForTimeout(400)
      await page.screenshot({ path: `/tmp/s-${name}-1000.png` })
      await page.setViewportSize({ width: 1680, height: 978 })
      await page.waitForTimeout(300)
    }
  }
  const list = page.getByRole('region', { name: '聊天列表' })
  try {
    await program.signIn()
    page.on('console', message => console.log('PAGE', message.text().slice(0, 400)))
    page.on('pageerror', error => console.log('ERROR', error.message.slice(0, 600)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.getByRole('button', { name: '对话', exact: true }).click()
    await list.locator('.rows li').first().waitFor()
    await page.mouse.move(900, 10)
    await shot('empty', true)
    await list.getByRole('button', { name: '婚礼策划小雅' }).click()
    await page.locator('.thread li').first().waitFor()
    await page.waitForTimeout(1500)
    await shot('types', true)
    await page.locator('.thread').evaluate(e => e.scrollTo(0, 0))
    await page.waitForTimeout(800)
    await shot('types-top')
    const video = page.getByRole('button', { name: '加载视频' })
    if (await video.count()) { await video.click(); await page.waitForTimeout(1500); await shot('video') }
    await page.getByLabel('输入消息').fill('/')
    await page.waitForTimeout(400)
    await shot('quick', true)
    await page.getByLabel('输入消息').fill('')
    await page.getByRole('button', { name: '转接' }).click()
    await page.waitForTimeout(300)
    await shot('assign')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '结束', exact: true }).click()
    await page.waitForTimeout(300)
    await shot('end')
    await page.keyboard.press('Escape')
    await page.getByLabel('选择图片').setInputFiles(join(samples, 'photo.jpg'))
    await page.waitForTimeout(600)
    await shot('image', true)
    await page.keyboard.press('Escape')
    await list.getByLabel('搜索对话').fill('团长')
    await list.getByRole('button', { name: '团长老徐' }).click()
    await page.getByRole('button', { name: '加载更早消息' }).waitFor()
    await page.locator('.thread').evaluate(e => e.scrollTo(0, 0))
    await page.waitForTimeout(300)
    const at = () => page.evaluate(() => {
      const v = document.querySelector('.thread'); if (!v) return null
      const top = v.getBoundingClientRect().top
      const first = [...v.querySelectorAll('li')].find(li => li.getBoundingClientRect().bottom > top + 60)
      return [first?.textContent?.slice(0, 30), Math.round((first?.getBoundingClientRect().top ?? 0) - top), v.scrollTop]
    })
    console.log('before', await at())
    await page.getByRole('button', { name: '加载更早消息' }).click()
    await page.waitForTimeout(1200)
    console.log('after', await at())
    await page.locator('.thread').evaluate(e => { e.scrollTop = 60 })
    await page.waitForTimeout(300)
    console.log('before', await at())
    await page.getByRole('button', { name: '加载更早消息' }).click()
    await page.waitForTimeout(1200)
    console.log('after', await at())
    await shot('older')
    await list.getByLabel('搜索对话').fill('没有这个人')
    await page.waitForTimeout(600)
    await shot('none')
    await list.getByLabel('搜索对话').fill('')
    cloud.order({ do: 'answer', when: 'before', status: 503, method: 'GET', path: '/v1/private-customer/*', times: 'all' })
    await page.getByRole('button', { name: 'AI接管', exact: false }).first().click()
    await page.waitForTimeout(1500)
    await shot('failed', true)
  } finally {
    await program.stop()
  }
})
void takePictures
