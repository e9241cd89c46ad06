/*
 * Walks through the customer chat of a running program and saves a picture of each state: an open
 * talk, a long draft, a file about to be sent, and another enterprise. It also times the sending
 * of a large file and prints what it measures. Nothing is asserted: the test gets through when its
 * clicks and waits succeed, and its results are the console lines and the images in /tmp.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { press } from '../support/moves.ts'
import { startProgram } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

test('audit', { timeout: 400_000 }, async () => {
  const program = await startProgram()
  const { page, cloud } = program
  try {
    await program.signIn()
    page.on('console', message => console.log('PAGE', message.text().slice(0, 400)))
    await page.getByRole('link', { name: 'AI客服' }).click()
    await press(program, '对话')
    const list = page.getByRole('region', { name: '聊天列表' })
    const shots = (name: string) => takePictures(program, undefined, (picture, width, faults) => { savePicture(`/tmp/a-${name}-${width}.png`, picture); console.log(name, width, faults.join('\n  ')) })
    await list.getByRole('button', { name: '林知夏' }).click()
    await page.getByRole('list', { name: '对话内容' }).waitFor()
    await shots('talk')
    await list.getByRole('button', { name: '婚礼策划小雅' }).click()
    await page.getByRole('heading', { name: '婚礼策划小雅', level: 2 }).waitFor()
    await page.getByLabel('输入消息').fill('可以的，周六下午三点给您备好。'.repeat(40))
    await shots('types')
    const file = join(program.home, '报价.pdf')
    writeFileSync(file, Buffer.alloc(20 * 1_048_576, 7))
    await page.getByLabel('选择文件').setInputFiles(file)
    await page.getByRole('dialog').waitFor()
    await shots('file')
    // A timer set for 5 ms notes each pause longer than 100 ms: a page blocked for 300 ms adds
    // about 300 to `gaps`. It has to run before the file is sent, or the pauses of sending would
    // go unseen.
    await page.evaluate(() => { let last = performance.now(); const w = window as never as { gaps: number[] }; w.gaps = []; const t = () => { const n = performance.now(); if (n - last > 100) w.gaps.push(Math.round(n - last)); last = n; setTimeout(t, 5) }; t() })
    const start = Date.now()
    await page.getByRole('dialog').getByRole('button', { name: '发送', exact: true }).click()
    await page.getByText('发送中...').waitFor()
    console.log('said', Date.now() - start)
    await page.getByRole('dialog').waitFor({ state: 'detached', timeout: 60000 })
    console.log('sent', Date.now() - start, await page.evaluate(() => (window as never as { gaps: number[] }).gaps))
    await page.getByRole('button', { name: '切换企业' }).click()
    await page.getByRole('button', { name: /小满咖啡/ }).click()
    await page.waitForTimeout(800)
    await shots('other')
    void cloud
  } finally {
    await program.stop()
  }
})
