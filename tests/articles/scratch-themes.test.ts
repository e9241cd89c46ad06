/*
 * Walks from a new article through the themes, a whole-article preview and the question before a
 * theme is applied, and saves pictures of each state under /tmp/themes-look. Nothing is asserted
 * about the look: faults that come with a picture are only printed.
 */
import { hurriedJourney, patient } from '../support/journey.ts'
import { press } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('pictures', patient, async ({ program }) => {
  const { page } = program
  page.setDefaultTimeout(15_000)
  page.on('console', m => m.type() === 'error' && console.log('CONSOLE', m.text()))
  const shot = async (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/themes-look/${name}-${width}.png`, picture)
      if (faults.length) console.log([name, width, ...faults].join('\n  ').slice(0, 2500))
    })
  await page.evaluate(() => location.assign('#/wechat-growth/console'))
  await press(program, '开始写作')
  await page.getByLabel('文章标题').fill('清晨的面包')
  await press(program, '◉ 预览')
  await page.waitForTimeout(1500)
  await shot('d-themes')
  // The wheel turns what lies under the pointer, so the mouse is moved first.
  await page.mouse.move(500, 400)
  await page.mouse.wheel(0, 1200)
  await page.waitForTimeout(1500)
  await shot('d-themes2')
  // nth counts from 0, so this presses the ninth such button.
  await page.getByRole('button', { name: '整文预览' }).nth(8).click()
  await shot('d-preview')
  await page.keyboard.press('Escape')
  await press(program, '选择赛博主题')
  await shot('d-confirm')
})
