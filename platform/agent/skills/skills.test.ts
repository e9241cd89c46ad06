/*
 * Tests the parser of skill files on plain strings, then the registry and the file provider
 * together on real files. Each test gets a temporary folder of its own, which `skill` fills and
 * `afterEach` removes.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Context } from '#common/agent/context.ts'
import type { HostEvents, HostServices } from '../contract.ts'
import { FileSystemSkillProvider, parseSkill } from './file-provider.ts'
import { skillService } from './plugins.ts'

let folder: string
const skill = (id: string, text: string) => {
  mkdirSync(join(folder, id), { recursive: true })
  writeFileSync(join(folder, id, 'SKILL.md'), text)
}
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'skills-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a head may fold its description, and a text without a head is no skill', () => {
  const text = '---\nname: plan\ndescription: >\n  写活动方案，\n  含预算\nlicense: "x"\n---\n# 步骤\n先问预算'
  // The two indented lines are trimmed and joined with a space, which is why one follows the
  // comma.
  expect(parseSkill(text)).toEqual({ name: 'plan', description: '写活动方案， 含预算', body: '# 步骤\n先问预算' })
  expect(parseSkill("---\r\nname: a\r\ndescription: 'it''s'\r\n---\r\nx")?.description).toBe("it's")
  // In turn: no head at all, a head without a description, and a head with nothing after it.
  for (const damaged of ['# 步骤', '---\nname: a\n---\nx', '---\nname: a\ndescription: b\n---\n'])
    expect(parseSkill(damaged)).toBeNull()
})

test('a preset sees its own skills and those for all; a damaged one hides no other', async () => {
  skill('plan', '---\nname: plan\ndescription: 写方案\n---\n先问预算')
  // This text has no head. The skill is still listed under its folder's name, and only loading it
  // fails.
  skill('broken', 'x')
  const ctx = Context.root<HostServices, HostEvents>()
  await ctx.plugin(skillService, undefined).ready
  const offer = (own: typeof ctx) =>
    own.use('skills').registerProvider(
      control =>
        new FileSystemSkillProvider(own, control, {
          providerName: 'pack',
          includeDefaultRoots: false,
          bundledSkillDir: folder,
        }),
    )
  // The provider takes its preset from the context that registers it, so `standard` sees none of
  // these skills.
  const adviser = ctx.child({ preset: 'adviser' })
  offer(adviser)
  const skills = ctx.use('skills')
  expect([await skills.list('standard'), (await skills.list('adviser')).map(({ id }) => id).sort()]).toEqual([
    [],
    ['broken', 'plan'],
  ])
  expect(await skills.load('adviser', 'plan')).toEqual({ content: '先问预算', folder: join(folder, 'plan') })
  expect(await skills.load('standard', 'plan')).toBeUndefined()
  await expect(skills.load('adviser', 'broken')).rejects.toThrow('已损坏')
  // Disposing of the child context runs the cleanup of its registration, which empties the list.
  await adviser.dispose()
  expect(await skills.list('adviser')).toEqual([])
})
