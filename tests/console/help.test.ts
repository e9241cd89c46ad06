/*
 * Holds the manual to the program in two ways: a test looks up the names quoted in the articles in
 * the sources of the screens, and a journey goes from a search through two articles to the page
 * they describe.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { HELP_CONTENT } from '#ui/console/help/articles/index.ts'
import { journey } from '../support/journey-shared.ts'

/** Names that the screens put together from several words. */
const composed = ['添加分类', '从个人微信关联授权', '从视频号关联授权']

test('Whatever the manual has somebody press or open is on a screen under that name', () => {
  // Blanks and line breaks are dropped on both sides, so a name that is wrapped in the source is
  // still found.
  const close = (text: string) => text.replace(/\s/g, '')
  // Leaves out the articles, whose names would otherwise prove themselves, and the tests.
  const sourcesOf = (folder: string) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter(file => /\.tsx?$/.test(file) && !/\.test\.|console\/help\/articles/.test(file))
      .map(file => close(readFileSync(`${folder}/${file}`, 'utf8')))
  const screens = ['ui', 'common'].flatMap(sourcesOf).join('\n')
  const told = [...JSON.stringify(HELP_CONTENT).matchAll(/(?:点|打开)“([^”]+)”/g)]
  // A quoted road counts as several names: 打开“甲 → 乙” gives 甲 and 乙.
  const names = new Set(told.flatMap(([, road = '']) => road.split(' → ')))
  // If the pattern found nothing, the check below would pass with an empty list.
  expect(names.size).toBeGreaterThan(100)
  expect([...names].filter(name => !composed.includes(name) && !screens.includes(close(name)))).toEqual([])
})

journey('A question leads through the manual to the page where it is settled', async ({ program }) => {
  const { page } = program
  const pane = page.getByRole('region', { name: '帮助正文' })
  const title = (name: string) => pane.getByRole('heading', { name, level: 2, exact: true }).waitFor()
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await page.getByRole('button', { name: '帮助中心' }).click()
  await title('从第一条咨询，到持续服务')

  const search = page.getByRole('searchbox', { name: '搜索帮助中心' })
  await search.fill('超时 标志')
  await pane.getByRole('button', { name: /找出该先回的顾客/ }).click()
  await title('找出该先回的顾客')
  expect(await search.inputValue()).toBe('')

  await page.getByRole('button', { name: '留意超时标志' }).click()
  const top = () => pane.evaluate(({ scrollTop }) => scrollTop)
  // Without a scrolled page here, the 0 after the next article would prove nothing.
  expect(await top()).toBeGreaterThan(0)
  await pane.getByRole('button', { name: '设置超时和微信识别' }).click()
  await title('设置超时和微信识别')
  expect(await top()).toBe(0)

  await pane.getByRole('button', { name: '打开功能页面' }).click()
  await page.getByRole('heading', { name: '对话超时提醒' }).waitFor()
})
