/*
 * Collects the paths into the program's own folders that the map and the READMEs mention, and
 * fails with a list of page and path for those that aren't on the disk.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const rooms = ['art', 'common', 'docs', 'main', 'platform', 'poster', 'scripts', 'start', 'tests', 'ui']
/**
 * The lookbehind skips folder names inside longer paths, and the last `\w` drops closing
 * punctuation: `ui/console/.` is looked up as `ui/console`.
 */
const place = new RegExp(`(?<![\\w/.-])(?:${rooms.join('|')})/[\\w./-]*\\w`, 'g')

test('the map and the folders’ READMEs name places that exist', () => {
  const guides = rooms.flatMap(room =>
    readdirSync(room, { recursive: true, encoding: 'utf8' })
      .filter(file => /(^|[\\/])README\.md$/.test(file))
      .map(file => `${room}/${file}`),
  )
  expect(guides).toContain('ui/console/README.md')
  const lost = ['ARCHITECTURE.md', 'README.md', ...guides].flatMap(page =>
    (readFileSync(page, 'utf8').match(place) ?? [])
      .filter(named => !existsSync(named))
      .map(named => `${page}: ${named}`),
  )
  expect(lost).toEqual([])
})
