/*
 * Runs the staging against real files in a temporary folder. `ship` lays out a small release,
 * `stage` runs it and returns what was reported, and the tests then read the resulting profile.
 * Most shipped files contain their own name, so a copy shows where it came from.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { builtIn } from '#common/agent/names.ts'
import { packages } from './packages.ts'
import { stagePackages } from './staging.ts'

let root = ''
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'staging-'))
})
afterEach(() => rmSync(root, { recursive: true }))

const write = (path: string, text: string) => {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), text)
}
const read = (path: string) => readFileSync(join(root, path), 'utf8')
/**
 * In the order in which staging joins these modules, since the first test compares them by
 * position.
 */
const outside = ['skill', 'settings-models', 'settings-plugin-inventory'].map(name => `vav-client-ui-${name}`)

function ship() {
  for (const { folder } of packages) {
    write(`host/${folder}/index.mjs`, folder)
    // Every package has the key `shared`, which shows whose label wins. The other value contains
    // `$&`, which a plain string replacement would expand.
    write(`host/${folder}/skill-labels.json`, JSON.stringify({ shared: folder, [folder]: "$& '" }))
  }
  for (const file of ['mark', 'ai-corvane-20261003', 'kessa-mentor']) write(`host/brand/${file}.png`, file)
  write('host/brand/appearances.json', '{ "items": [] }')
  write(
    'host/brand/client.js',
    'brand "__MORVIA_MARK_DATA_URI__" __MORVIA_SKILL_LABELS_JSON__ __MORVIA_APPEARANCES_JSON__',
  )
  for (const name of ['mobile-entry', 'mobile-export', 'mentor-entry']) write(`host/${name}-client.js`, name)
  for (const name of outside) write(`runtime/vav/modules/${name}.js`, `id: "${builtIn(name)}"`)
}
const stage = async () => {
  const phases: string[] = []
  const places = {
    host: join(root, 'host'),
    runtime: join(root, 'runtime'),
    home: root,
    profile: join(root, 'profile'),
  }
  // A failure is added to the same list as the phases, so a test also sees what was reported
  // before it.
  await stagePackages(places, phase => phases.push(phase)).catch(error => phases.push(String(error)))
  return phases
}

test('the packages are copied, built-in ones replaced, and the page gets one text with all its modules', async () => {
  ship()
  // A package that links to the runtime's own must not be written to.
  write('runtime/own/index.mjs', 'untouched')
  // Puts a link where the built-in package belongs, the case in which copying without unlinking
  // would write into the runtime.
  const replaced = join('profile/packages', builtIn('vav-llm-deepseek-api-key'))
  mkdirSync(dirname(join(root, replaced)), { recursive: true })
  symlinkSync(join(root, 'runtime/own'), join(root, replaced))

  // Table order, although the packages are staged in parallel; `browser-skills` alone reports two
  // phases.
  expect(await stage()).toEqual([
    'model',
    'brand',
    'mentor',
    'video',
    'browser',
    'business',
    'productivity',
    'independent',
    'context',
    'media',
  ])
  expect(lstatSync(join(root, replaced)).isSymbolicLink()).toBe(false)
  expect([read(`${replaced}/index.mjs`), read('runtime/own/index.mjs')]).toEqual(['platform-model', 'untouched'])

  // Seven lines: three modules of the runtime, three of the program's own, and the filled brand
  // module last, which `pop` takes off.
  const [first, , third, ...rest] = read('profile/packages/@morvia/vav-brand/client.js').split('\n')
  expect([first, third]).toEqual([outside[0], outside[2]].map(name => `id: "${builtIn(name ?? '')}"`))
  const own = rest.pop() ?? ''
  expect(rest).toEqual(['mobile-entry', 'mobile-export', 'mentor-entry'])
  expect(own).toContain(`"data:image/png;base64,${Buffer.from('mark').toString('base64')}"`)
  // `multimodal` is merged last, so its label for the shared skill stays.
  expect(own).toContain('"shared":"multimodal"')
  expect(own).toContain(`"ip-mentor":"$& '"`)
  // The second run meets a real folder where the link was, and must remove that instead. Ten
  // entries mean all phases and no error.
  expect(await stage()).toHaveLength(10)
})

test('a page module of another form ends the boot before the brand is reported', async () => {
  ship()
  // Staging looks for the module's own id in its text, and this one has another.
  write(`runtime/vav/modules/${outside[1]}.js`, 'id: "other"')
  // `platform-search` comes before the brand, so its phase is still reported. The page module is
  // assembled before the brand is copied into the profile, hence no folder there.
  expect(await stage()).toEqual(['model', 'Error: Upstream Models browser factory contract changed'])
  expect(existsSync(join(root, 'profile/packages/@morvia/vav-brand'))).toBe(false)
})
