/*
 * Walks through the making of a video and takes pictures of each screen at several stages. It has
 * no expectations of its own: the pictures and the printed faults are there to be looked at, and
 * only a step that can't be carried out fails the run.
 */
import { join } from 'node:path'
import { hurriedJourney, patient } from '../support/journey.ts'
import { goTo, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('look', patient, async ({ program }) => {
  const { page } = program
  // The name and the width together form the file name, so each stage needs its own name or it
  // overwrites another's pictures.
  const shoot = (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/hf-${name}-${width}.png`, picture)
      console.log(name, width, faults.join('\n'))
    })
  // Errors inside the page are printed, as they would otherwise leave no trace in the run's
  // output.
  page.on('console', message => message.type() === 'error' && console.log('PAGE', message.text()))
  page.on('pageerror', error => console.log('PAGEERROR', error.message))
  await goTo(program, '走心视频')
  await press(program, /越做越久|生意做久了才懂/)
  await page.waitForTimeout(800)
  await shoot('copy')
  await press(program, '确认文案，开始制作')
  await page.waitForURL(/heartfelt-make/)
  await shoot('make-empty')
  await page.getByLabel('选择原始视频').setInputFiles(join(samples, 'shop-long.mp4'))
  await page.getByText('本机素材').waitFor()
  await page.waitForTimeout(2500)
  await shoot('make')
  await press(program, /查看全部/)
  await shoot('gallery')
  await page.keyboard.press('Escape')
  await press(program, /更换/)
  await shoot('music')
  await press(program, /轻快波萨/)
  await page.waitForTimeout(500)
  await shoot('heard')
  await press(program, '生成视频')
  await page.waitForTimeout(900)
  await shoot('running')
  await said(program, '已生成')
  await page.waitForTimeout(900)
  await shoot('done')
})
