import { expect, test } from 'vitest'

const raw = { query: '?raw', import: 'default', eager: true } as const
const styles = import.meta.glob<string>('../../*/**/*.css', raw)
const components = import.meta.glob<string>('../../*/**/*.tsx', raw)

/** Every subject builds on these and may use their classes. */
const shared = ['kit', 'creation']

/** Which subjects have a class, by what `pattern` finds. The page of the business helper is one of its own. */
function subjectsOf(files: Record<string, string>, pattern: RegExp): Map<string, Set<string>> {
  const subjects = new Map<string, Set<string>>()
  for (const [path, text] of Object.entries(files)) {
    if (path.includes('/helper/chat/')) continue
    const subject = path.startsWith('../../') ? (path.split('/')[2] ?? '') : 'kit'
    for (const [, names = ''] of text.matchAll(pattern))
      for (const name of names.split(/\s+/)) subjects.set(name, (subjects.get(name) ?? new Set()).add(subject))
  }
  return subjects
}

test('a subject that was looked at leaves no styles on the screens of another', () => {
  // A style sheet stays once its page was opened, so a rule for a bare class meets whoever uses that name.
  const styled = subjectsOf(styles, /^\.([\w-]+)(?=\s*[{,])/gm)
  const used = subjectsOf(components, /className="([^"]+)"/g)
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
