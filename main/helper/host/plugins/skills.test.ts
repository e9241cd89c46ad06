/*
 * Checks the skill packs on disk against the rules that let a model find and follow them. Packs
 * and skills are read from the folders when the module loads, so a new one gets its test case
 * without a change here. Later tests compare labels with folders, run a guided pack in a real
 * context, and look at the shell and the principles that the adviser is given.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { Context } from '#common/agent/context.ts'
import type { HostEvents, HostServices, SkillProvider } from '#platform/agent/contract.ts'
import { FileSystemSkillProvider } from '#platform/agent/index.ts'
import { advisorPlugins } from './merchant-advisor/index.ts'
import { skillPack } from './skill-pack.ts'

const plugins = import.meta.dirname
const packs = readdirSync(plugins).filter(name => existsSync(join(plugins, name, 'skills')))
const skillsOf = (pack: string) => readdirSync(join(plugins, pack, 'skills'))
const all = packs.flatMap(pack => skillsOf(pack).map(id => ({ pack, id })))
const ids = new Set(all.map(({ id }) => id))
/**
 * Stands in for the host's side of a provider; the tests read fixed files, so a change notice can
 * be ignored.
 */
const control = { changed() {} }

test.each(all)('$pack/$id can be followed', async ({ pack, id }) => {
  const bundledSkillDir = join(plugins, pack, 'skills')
  const options = { providerName: pack, includeDefaultRoots: false, bundledSkillDir }
  const provider = new FileSystemSkillProvider(Context.root<HostServices, HostEvents>(), control, options)
  const skill = (await provider.list()).find(candidate => candidate.id === id)
  if (!skill) throw new Error('Not offered')
  const { content = '' } = (await provider.get(skill)) ?? {}
  expect(skill.name).toBe(id)
  expect(skill.description.length).toBeGreaterThan(20)
  // The model chooses by the description, and users read it in the list behind “/”.
  expect(skill.description).not.toMatch(/用户|店主/)
  // Runs of spaces and hyphens count as one sign, so the rules and padding of Markdown tables
  // don't use up the allowed length.
  const length = content.replace(/[ -]{2,}/g, ' ').length
  expect(length).toBeGreaterThanOrEqual(600)
  expect(length).toBeLessThanOrEqual(1500)

  // Every file that the skill names exists, and every file there is named.
  const folder = join(bundledSkillDir, id)
  const named = new Set([...content.matchAll(/(?:references|scripts)\/[\w-]+\.\w+/g)].map(([path]) => path))
  // The path stands in the compared pair so that a failure names the missing file.
  for (const path of named) expect([path, existsSync(join(folder, path))]).toEqual([path, true])
  for (const kind of ['references', 'scripts'].filter(name => existsSync(join(folder, name)))) {
    const files = readdirSync(join(folder, kind)).map(file => `${kind}/${file}`)
    const code = [...named].map(path => readFileSync(join(folder, path), 'utf8')).join('\n')
    // A file may also be reached through a named one: chart.mjs is enough for drawing.mjs and
    // table.mjs, because it imports them with a leading ./ in their paths.
    expect(files.filter(path => !named.has(path) && !code.includes(`./${basename(path)}`))).toEqual([])
  }

  // Words with these prefixes are taken for ids of skills, so a mention of a renamed or removed
  // skill fails here. The skill may be in any pack.
  const others = [...content.matchAll(/\b(?:corvane|merchant|morvia|video|smart)-[a-z-]+/g)].map(([other]) => other)
  expect(others.filter(other => !ids.has(other))).toEqual([])
})

test('every skill has its label, no label stands for nothing, and no two skills share an id', () => {
  for (const pack of packs) {
    const labels = JSON.parse(readFileSync(join(plugins, pack, 'skill-labels.json'), 'utf8'))
    // Comparing both sorted lists finds a skill without a label as well as a label without a
    // skill.
    expect(Object.keys(labels).sort()).toEqual(skillsOf(pack).sort())
  }
  // The set drops duplicates, so an id used in two packs makes it smaller than the list.
  expect(ids.size).toBe(all.length)
})

test('a guided pack hands out its guide once below each skill, and nothing for a skill that it lacks', async () => {
  const root = Context.root<HostServices, HostEvents>()
  const providers: SkillProvider[] = []
  // Calls the factory at once and keeps its provider, which the test can then question directly.
  const registerProvider: HostServices['skills']['registerProvider'] = make => {
    providers.push(make(control))
    return () => {}
  }
  root.provide('skills', () => ({ registerProvider, list: async () => [], load: async () => undefined }))
  const module = pathToFileURL(join(plugins, 'video-skills/index.ts')).href
  // The provider is registered while the plugin is applied, so the list below would be empty
  // without waiting.
  await root.plugin(skillPack('videos', module, { guided: true }), undefined).ready

  const [provider] = providers
  const [skill, ...rest] = (await provider?.list()) ?? []
  if (!provider || !skill) throw new Error('No skills')
  // Pins the pack to five skills; adding or removing one means changing this number.
  expect(rest).toHaveLength(4)
  const guide = readFileSync(join(plugins, 'video-skills/RUNTIME.md'), 'utf8').trim()
  // Asks twice because a guide appended to a kept object would pile up. Splitting by the guide
  // into 2 pieces means that it occurs once.
  for (const _ of ['first', 'again']) {
    const { content = '' } = (await provider.get(skill)) ?? {}
    expect([content.endsWith(`\n\n${guide}`), content.split(guide).length]).toEqual([true, 2])
  }
  expect(await provider.get({ id: 'other', name: 'other', description: '' })).toBeUndefined()
})

test.each([
  ['win32', 'tool-pwsh'],
  ['linux', 'tool-bash'],
] as const)('on %s the adviser has %s and no other shell', (platform, shell) => {
  const rows = advisorPlugins(platform).filter(({ id, disabled }) => /tool-(bash|pwsh)/.test(id) && !disabled)
  expect(rows.map(({ id }) => id)).toEqual([shell])
})

test('the adviser is told in full where its principles lie', () => {
  const [persona] = advisorPlugins('linux')
  const { prefix } = (persona && 'config' in persona ? persona.config : {}) as { prefix: string }
  // Takes the path out of the prompt itself, so the test fails when the wording or the place of
  // the file no longer fits.
  const [, path = ''] = /先读 (.+?\.md)/.exec(prefix) ?? []
  expect(readFileSync(path, 'utf8')).toContain('六条道理')
})
