/*
 * Tests the two decisions about access: what a preset may do with a path, and whether a command
 * may run unasked. Both work on a real folder tree with links, since the outcome depends on where
 * a path really leads. Paths pass through `fullPath` and `realPathOf` before `judgePath` sees
 * them, while `isShippedScript` takes the whole command as text.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { PermissionPreset } from '#common/agent/events.ts'
import { isShippedScript } from './commands.ts'
import { fullPath, judgePath, realPathOf } from './paths.ts'

let root: string
let home: string
let workspace: string
let skill: string

beforeEach(() => {
  // The system's temporary folder can itself be a link, as on macOS. The places must be real paths
  // too, or nothing would seem to lie inside them.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'access-')))
  home = join(root, 'accounts/one')
  workspace = join(home, 'workspace')
  skill = join(home, 'profiles/morvia/packages/pack/skills/stock')
  for (const folder of [workspace, join(skill, 'scripts'), join(root, 'accounts/two'), join(root, 'desktop')])
    mkdirSync(folder, { recursive: true })
  writeFileSync(join(skill, 'scripts/count.mjs'), '')
  writeFileSync(join(workspace, 'own.mjs'), '')
  writeFileSync(join(workspace, '一 月.csv'), '')
  // `out` looks like a folder of the workspace but leads outside it, and `dangling` has a target
  // that is never created.
  symlinkSync(join(root, 'desktop'), join(workspace, 'out'))
  symlinkSync(join(root, 'desktop/new.txt'), join(workspace, 'dangling'))
  mkdirSync(join(workspace, 'skills'))
  // A second name for the skills folder, so a write to `notes/…` must get the same verdict as one
  // to `skills/…`.
  symlinkSync(join(workspace, 'skills'), join(workspace, 'notes'))
  writeFileSync(join(workspace, 'skills/own.mjs'), '')
  writeFileSync(join(root, 'desktop/photo.png'), '')
  const card = (name: string, request: object) => writeFileSync(join(workspace, name), JSON.stringify(request))
  card('card.json', { title: '桃 39 元/盒', photo: { imagePath: join(workspace, 'a.png') } })
  // The card lies in the workspace but names a picture outside it. `sly.txt` does the same through
  // the link `out` and without the `.json` ending.
  card('spy.json', { title: '桃', photo: { imagePath: join(root, 'desktop/photo.png') } })
  card('sly.txt', { title: '桃', photo: { imagePath: join(workspace, 'out/photo.png') } })
  // Each of these characters takes three bytes in UTF-8, so the file has about 1.2 MB.
  card('vast.json', { title: '桃'.repeat(400_000) })
})
afterEach(() => rmSync(root, { recursive: true }))

/**
 * The order matters: the verdicts in each row below follow it.
 */
const presets: PermissionPreset[] = ['read-only', 'workspace-write', 'auto', 'full-access']

// Paths start from the workspace, so `../../two` is the other account. `new/plan.md` reads as: ask
// under `read-only`, yes under the other three. `closed` holds even for `full-access`. The odd
// spellings of the instruction files use a long s, which turns into S in upper case, and an
// invisible character.
test.each([
  ['read', 'sales.csv', ['yes', 'yes', 'yes', 'yes']],
  ['write', 'new/plan.md', ['ask', 'yes', 'yes', 'yes']],
  ['write', 'out/plan.md', ['ask', 'ask', 'ask', 'yes']],
  ['read', '../../../desktop/x', ['ask', 'ask', 'ask', 'yes']],
  ['read', '../profiles/morvia/packages/pack/skills/stock/SKILL.md', ['yes', 'yes', 'yes', 'yes']],
  ['write', '../profiles/morvia/packages/pack/skills/stock/SKILL.md', ['closed', 'closed', 'closed', 'closed']],
  // Standing instructions, which every later conversation reads.
  ['write', 'INSTRUCTIONS.md', ['ask', 'ask', 'ask', 'yes']],
  ['write', 'shop/Instructions.MD', ['ask', 'ask', 'ask', 'yes']],
  ['write', 'pack/\u017fkill.md', ['ask', 'ask', 'ask', 'yes']],
  ['write', 'INSTRUCT\u200cIONS.md', ['ask', 'ask', 'ask', 'yes']],
  ['write', 'Skills/order/list.md', ['ask', 'ask', 'ask', 'yes']],
  ['write', 'notes/order/list.md', ['ask', 'ask', 'ask', 'yes']],
  ['read', 'skills/order/list.md', ['yes', 'yes', 'yes', 'yes']],
  ['read', '../host.log', ['closed', 'closed', 'closed', 'closed']],
  ['read', '../../two/workspace/x', ['closed', 'closed', 'closed', 'closed']],
] as const)('%s %s: read-only, workspace-write, auto, full-access', async (mode, path, verdicts) => {
  // Most of these files don't exist, so `realPathOf` must also resolve paths whose last parts are
  // still to be created.
  const real = await realPathOf(fullPath(workspace, path))
  const places = { home, workspace, skills: [skill], ownSkills: join(workspace, 'skills') }
  expect(presets.map(preset => judgePath(places, preset, mode, real))).toEqual(verdicts)
})

test('a link that leads nowhere is no new file', async () => {
  // Writing through such a link would create its target outside the workspace, so it must fail and
  // not pass for a new file in it.
  await expect(realPathOf(join(workspace, 'dangling'))).rejects.toThrow('失效的快捷链接')
})

test('only a shipped script with plain words about the workspace runs unasked', async () => {
  const script = join(skill, 'scripts/count.mjs')
  // Each command stands with its expected verdict. `card (1).json` passes in quotes although no
  // such file exists; without quotes its parentheses belong to the shell, and it is refused.
  // `spy.json`, `sly.txt` and `vast.json` are refused for what the files hold, not for their
  // paths.
  const verdicts = {
    [`node ${script} '一 月.csv' --days=30`]: true,
    [`node "${script}" out/x`]: false,
    [`node ${script} /etc/passwd`]: false,
    [`node ${script} --in=/etc/passwd`]: false,
    [`node ${script} ../../host.log`]: false,
    [`node ${script} a.csv; rm -r .`]: false,
    [`node ${script} a.csv\nrm -r .`]: false,
    [`node ${script} "$(rm -r .)"`]: false,
    [`node ${script} > out.txt`]: false,
    [`node -e 1 ${script}`]: false,
    [`node ${script} card.json`]: true,
    [`node ${script} "card (1).json"`]: true,
    [`node ${script} card(1).json`]: false,
    [`node ${script} spy.json`]: false,
    [`node ${script} --request=sly.txt`]: false,
    [`node ${script} vast.json`]: false,
    [`node ${script} a.csv INSTRUCTIONS.md`]: false,
    'node own.mjs': false,
    [`python ${script}`]: false,
  }
  const places = { home, workspace, skills: [skill], ownSkills: join(workspace, 'skills') }
  // The command is compared along with the verdict, so that a failure shows which one it was.
  for (const [command, verdict] of Object.entries(verdicts))
    expect([command, await isShippedScript(command, places)]).toEqual([command, verdict])
  // The user's own skills don't count as shipped ones, even when the workspace is another folder.
  const elsewhere = { ...places, workspace: join(root, 'desktop'), skills: [skill, places.ownSkills] }
  expect(await isShippedScript(`node ${join(workspace, 'skills/own.mjs')}`, elsewhere)).toBe(false)
})
