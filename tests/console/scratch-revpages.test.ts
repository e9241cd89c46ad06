/*
 * Tours five areas of the console, from home with its help centre to the customers, and saves
 * pictures of usual and failed states. Each area runs inside `part`, which catches its error, so a
 * broken area leaves a log line and a picture while the tour goes on. The areas share one page, so
 * each starts where the last one stopped. An error outside `part`, such as a failed sign-in, still
 * fails the test.
 */
import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

const API = '/v1/private-customer'

test('look', { timeout: 580_000 }, async () => {
  const program = await startProgram()
  const { page, cloud } = program
  const look = async (name: string) => {
    await page.waitForTimeout(600)
    await takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/revpages-${name}-${width}.png`, picture)
      if (faults.length) console.log(name, width, faults.join('\n  '))
    })
    await page.setViewportSize({ width: 1680, height: 978 })
  }
  // Playwright ignores `exact` for a regular expression, so /^渠道接入/ matches a name by its start.
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click()
  // The error ends here and the test can still pass: a failure shows in the line with FAILED and
  // in the picture of that moment.
  const part = async (name: string, work: () => Promise<unknown>) => {
    try {
      await work()
    } catch (error) {
      console.log('FAILED', name, String(error).slice(0, 500))
      savePicture(`/tmp/revpages-FAILED-${name}.png`, await page.screenshot())
    }
  }
  try {
    await program.signIn()
    page.setDefaultTimeout(15_000)
    page.on('pageerror', error => console.log('ERROR', error.message.slice(0, 600)))
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('link', { name: 'AI客服' }).click()
    await part('home', async () => {
      await page.getByText('累计客资').waitFor()
      await look('home')
      // The block holds until `unroute`, so it has to be lifted before 重试, or the retry would fail
      // as well.
      await page.route('**/help-center*', route => route.abort())
      await press('帮助中心')
      await page.getByText('页面没有打开').waitFor()
      await look('help-failed')
      await page.unroute('**/help-center*')
      await press('重试')
      await page.getByText('从第一条咨询').waitFor()
      await press(/^渠道接入/)
      await press('制作抖音卡片')
      await look('help-article')
      await page.getByLabel('搜索帮助中心').fill('签名')
      await look('help-search')
      await page.getByLabel('搜索帮助中心').fill('没有这个')
      await look('help-nothing')
      await press('首页')
    })
    await part('usage', async () => {
      await press('用量')
      await page.getByRole('table', { name: '用量明细' }).waitFor()
      await look('usage')
      await press('导出')
      await press('查看导出列表')
      await page.getByRole('table', { name: '导出任务' }).waitFor()
      await look('usage-exports')
    })
    await part('reports', async () => {
      await press('数据报表')
      await page.getByText('接待对话数').waitFor()
      await press(/^日期范围/)
      await page.getByText('过去14天').waitFor()
      await look('reports-calendar')
      await page.keyboard.press('Escape')
      await press('详细报告')
      await look('reports-detail')
    })
    await part('settings', async () => {
      await press('设置')
      await press('线索识别')
      await page.getByRole('switch', { name: '排除固定短语' }).setChecked(true)
      await page.getByRole('switch', { name: '按正则表达式排除' }).setChecked(true)
      await press('添加正则表达式')
      await page.getByLabel('正则表达式 1').fill('wx\\d+')
      // One PUT is answered with 503, which leaves the program unsure whether the settings were
      // saved. It asks for the current ones first; the second save finds the order used up and
      // succeeds.
      cloud.order({ do: 'answer', when: 'before', status: 503, method: 'PUT', path: `${API}/settings/clue_identify` })
      await press('保存')
      await page.getByText('保存结果尚未确认').waitFor()
      await look('clues-unclear')
      await press('查询当前配置')
      await press('保存')
      await page.getByText('保存成功').waitFor()
    })
    await part('history', async () => {
      await press('顾客')
      await page.getByRole('table', { name: '顾客' }).getByRole('button').first().click()
      await press('对话记录')
      await look('customers-history')
    })
  } finally {
    await program.stop()
  }
})
