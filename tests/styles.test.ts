import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openSettings } from './console/moves.ts'
import { journey } from './support/journey-shared.ts'
import { press } from './support/moves.ts'
import { dist } from './support/program.ts'

/** The folders of ui/ whose classes every subject may use. */
const shared = ['kit', 'creation']

/** Maps each class that `pattern` finds to its subjects. The business helper's page is separate and left out. */
function subjectsOf(ending: string, pattern: RegExp): Map<string, Set<string>> {
  const subjects = new Map<string, Set<string>>()
  for (const file of readdirSync('ui', { recursive: true, encoding: 'utf8' })) {
    if (!file.endsWith(ending) || file.startsWith('helper/chat')) continue
    const [subject = ''] = file.split('/')
    for (const [, names = ''] of readFileSync(`ui/${file}`, 'utf8').matchAll(pattern))
      for (const name of names.split(/\s+/)) subjects.set(name, (subjects.get(name) ?? new Set()).add(subject))
  }
  return subjects
}

test('a subject that was looked at leaves no styles on the screens of another', () => {
  // Style sheets stay loaded after their screen was left: a rule for a bare class also applies to other subjects.
  const styled = subjectsOf('.css', /^\.([\w-]+)(?=\s*[{,])/gm)
  const used = subjectsOf('.tsx', /className="([^"]+)"/g)
  expect(Math.min(styled.size, used.size)).toBeGreaterThan(100)
  const leaks = [...styled].flatMap(([name, owners]) =>
    [...owners]
      .filter(owner => !shared.includes(owner))
      .flatMap(owner =>
        [...(used.get(name) ?? [])].filter(user => user !== owner).map(user => ({ name, owner, user })),
      ),
  )
  expect(leaks).toEqual([])
})

journey('a key makes the browser style only what it changes, whichever screens were looked at', async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openSettings(program, '自动化列表')
  await press(program, '企微新对话欢迎语')
  const sheets = readdirSync(`${dist}/ui/assets`).filter(file => file.endsWith('.css'))
  for (const file of sheets) await page.addStyleTag({ path: `${dist}/ui/assets/${file}` })
  await page.getByLabel('消息内容', { exact: true }).click()
  // The first key also reports unsaved work to the console.
  await page.keyboard.press('a')

  const browser = page.context().browser()
  await browser?.startTracing(page, { categories: ['disabled-by-default-devtools.timeline', 'devtools.timeline'] })
  await page.keyboard.press('b')
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve))))
  const trace = JSON.parse(String(await browser?.stopTracing()))
  const events = trace.traceEvents as { name: string; args: { elementCount?: number } }[]
  const styled = events.reduce(
    (sum, { name, args }) => sum + (name === 'UpdateLayoutTree' ? (args.elementCount ?? 0) : 0),
    0,
  )
  expect(styled).toBeGreaterThan(0)
  expect(styled).toBeLessThan((await page.locator('*').count()) / 4)
})
