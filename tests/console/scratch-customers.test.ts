/*
 * Opens the customer pages with overlong and unusual values and takes pictures of each state for a
 * person to look at, logging the faults found on the way. It has no assertions and fails when a
 * step throws or times out. The steps share one page, so each depends on where the last one left
 * it.
 */
import { test } from 'vitest'
import { startProgram } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

test('look', { timeout: 300_000 }, async () => {
  const program = await startProgram()
  const look = (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/customers-${name}-${width}.png`, picture)
      // Contrast faults are left out of the log so that the others stand out.
      const other = faults.filter(fault => !/对比度|color-contrast/.test(fault))
      if (other.length) console.log(name, width, other.join('\n  '))
    })
  try {
    await program.signIn()
    const { page, cloud } = program
    // Called again after pictures are taken, so that the next clicks meet the wide layout.
    const wide = () => page.setViewportSize({ width: 1680, height: 978 })
    page.setDefaultTimeout(10_000)
    page.on('pageerror', error => console.log('ERROR', error.message.slice(0, 600)))
    await wide()
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.getByRole('button', { name: '顾客', exact: true }).click()
    await page.locator('.record-table tbody tr').first().waitFor()
    // The same name creates the customer, picks the record for the colleague's change and finds
    // the button, so all of them must use this constant.
    const long = '这是一位名字特别特别长的顾客她来自很远很远的地方而且喜欢写很长的名字'
    cloud.order({ do: 'customer', name: long, text: '你好 13800001111' })
    // Long texts test wrapping, while zeros in gender, red_id and fans test that 0 isn't treated
    // as missing. The second phone entry has no masked number or expiry time.
    cloud.order({
      do: 'colleague', kind: 'customer', record: long,
      data: { is_blocked: true, channel: 'douyin', summary: '为母亲订生日蛋糕，看重口味清淡和取货方便，沟通爽快。'.repeat(4), impression_tags: ['生日蛋糕', '少糖', '到店自取', '非常非常长的一个印象标签放在这里'],
        fields: { tel: ['13800001111', '13900002222'], birthday: '很长的生日说明'.repeat(12), taste: ['少糖', '茶味'] },
        utm_info: { utm_source: 'https://a.very.long.example/path/to/somewhere/else?with=parameters' }, ad_info: { ad_name: '春季', ad_id: '889977' },
        visit_source_extra: { douyin_info: { lead_info: [{ phone_num: '17012345678', privacy_phone_num: '138****1111', expire_time: 1000 }, { phone_num: '17012345679' }] }, redbook_info: { gender: 0, verify_type: 2, red_id: 0, fans: 0, follows: 3 } } },
    })
    await page.getByRole('button', { name: long }).click()
    await page.getByText('访问信息').waitFor()
    await look('long')
    // scrollTo stops at the end of the content, so 9999 simply means the bottom.
    await page.locator('.customer-side').evaluate(e => e.scrollTo(0, 9999))
    await look('long2')
    await wide()
    await page.getByRole('button', { name: /很长的生日/ }).click()
    await look('edit')
    await page.keyboard.press('Escape')
    await wide()
    await page.getByRole('button', { name: '关闭顾客资料' }).click()
    await page.getByRole('button', { name: '过滤选项' }).click()
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '导出', exact: true }).click()
    await look('export')
    await page.getByRole('button', { name: '确认导出' }).click()
    await page.waitForTimeout(5000)
    await look('exports')
    await wide()
    await page.getByRole('button', { name: '顾客中心' }).click()
    // No customer has this name, so the picture shows the empty list.
    await page.getByLabel('搜索顾客').fill('没有这个人')
    await page.keyboard.press('Enter')
    await page.waitForTimeout(500)
    await look('none')
    await page.getByRole('button', { name: '对话', exact: true }).click()
    await page.locator('.inbox .rows li button').first().click()
    await page.waitForTimeout(800)
    await look('inbox')
  } finally {
    // This test starts the program itself, so it must also stop it, even when a step above has
    // thrown.
    await program.stop()
  }
})
