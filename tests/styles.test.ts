import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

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
