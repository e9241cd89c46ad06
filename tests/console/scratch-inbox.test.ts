import { test } from 'vitest'
import { startProgram } from '../support/program.ts'

test('look', { timeout: 180_000 }, async () => {
  const program = await startProgram()
  const { page, cloud } = program
  const list = page.getByRole('region', { name: '聊天列表' })
  try {
    await program.signIn()
    page.on('console', message => console.log('PAGE', message.text().slice(0, 400)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.getByRole('button', { name: '对话', exact: true }).click()
    await list.getByRole('button', { name: '团长老徐' }).click()
    await page.getByRole('button', { name: '加载更早消息' }).waitFor()
    await page.getByRole('button', { name: '加载更早消息' }).click()
    await page.waitForTimeout(700)
    const at = () => page.evaluate(() => { const v = document.querySelector('.thread'); const t = v?.getBoundingClientRect().top ?? 0; return [v?.scrollTop, v?.scrollHeight, v?.clientHeight, [...(v?.querySelectorAll('li') ?? [])].find(l => l.getBoundingClientRect().bottom > t + 40)?.textContent] })
    console.log('loaded', await at())
    await page.waitForTimeout(3500)
    console.log('later', await at())
    await list.getByRole('combobox').first().selectOption('yes')
    console.log('filter', await at())
    await page.evaluate(() => document.querySelector('.thread')?.addEventListener('scroll', e => { const v = e.target as HTMLElement; console.log('scroll', v.scrollTop, v.scrollHeight, v.clientHeight, v.clientWidth) }))
    await page.setViewportSize({ width: 1000, height: 700 })
    await page.waitForTimeout(500)
    console.log('narrow', await at())
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.waitForTimeout(500)
    cloud.order({ do: 'answer', when: 'before', status: 503, method: 'GET', path: '/v1/private-customer/*', times: 'all' })
    const t = Date.now()
    console.log(JSON.stringify(await program.call('privateCustomerRequest', { method: 'GET', path: '/v1/private-customer/conversations?filter=ai&limit=100&offset=0' } as never)), Date.now() - t)
    await page.getByRole('button', { name: 'AI接管', exact: false }).first().click()
    for (let i = 0; i < 8; i++) {
      await page.waitForTimeout(500)
      console.log(Date.now() - t, (await list.innerText()).slice(-60).replace(/\n/g, ' '))
    }
    await page.screenshot({ path: '/tmp/s-failed.png' })
    await page.setViewportSize({ width: 1000, height: 700 })
    await page.waitForTimeout(500)
    await page.screenshot({ path: '/tmp/s-failed-1000.png' })
  } finally {
    await program.stop()
  }
})
