/*
 * Registers skill providers, answers lookups from them as the `skills` service, and brings skills
 * to the model. For a preset, `offers` asks the reachable providers in order of registration and
 * merges their candidates by id. Listing and loading both start from that merge, so they agree on
 * which provider an id belongs to. The prompt carries ids and descriptions, and the `skill` tool
 * fetches the instructions when the model asks for them. `skillFilesystem` adds a provider that
 * reads from folders.
 */
import { readdir } from 'node:fs/promises'
import { Failure } from '#common/failure.ts'
import { defineTool, type HostContext, type HostPlugin, type SkillCandidate, type SkillProvider } from '../contract.ts'
import { FileSystemSkillProvider, ownSkillsOf, skillFile } from './file-provider.ts'

/**
 * A null `preset` reaches every preset. `list` keeps the promise of the last listing, and null
 * there makes the next lookup ask the provider again.
 */
type Registered = { provider: SkillProvider; preset: string | null; list: Promise<SkillCandidate[]> | null }

/** The registry of skill providers. When several offer the same id, the first one counts. */
export const skillService: HostPlugin = {
  name: 'skills',
  apply(ctx: HostContext) {
    const providers = new Set<Registered>()
    const reaching = (preset: string) =>
      [...providers].filter(entry => entry.preset === null || entry.preset === preset)

    // A set keeps insertion order, so the earliest registration wins. If the first provider offers
    // `plan` and the second offers `plan` and `stock`, the result has the first one's `plan` and
    // the second one's `stock`.
    async function offers(preset: string) {
      const offered = new Map<string, { entry: Registered; candidate: SkillCandidate }>()
      for (const entry of reaching(preset)) {
        // Storing the promise, not its result, lets lookups that overlap share one listing.
        entry.list ??= entry.provider.list()
        const list = await entry.list.catch(error => {
          // A kept rejection would fail every later lookup. With null the next one tries again,
          // and the empty list lets the other providers still count.
          entry.list = null
          console.error('A skill provider failed:', error)
          return []
        })
        for (const candidate of list) if (!offered.has(candidate.id)) offered.set(candidate.id, { entry, candidate })
      }
      return offered
    }

    ctx.provide('skills', caller => ({
      registerProvider: make =>
        caller.effect(() => {
          const entry: Registered = {
            provider: make({
              changed() {
                entry.list = null
              },
            }),
            preset: caller.preset,
            list: null,
          }
          providers.add(entry)
          // The cleanup takes the entry out before disposing of the provider, so later lookups
          // can't reach a disposed one.
          return () => {
            providers.delete(entry)
            entry.provider.dispose?.()
          }
        }, 'skill provider'),
      list: async preset => [...(await offers(preset)).values()].map(({ candidate }) => candidate),
      // An id that the preset can't reach gives undefined, just as an unknown one does. A
      // rejection from the provider's `get` passes through to the caller.
      async load(preset, id) {
        const found = (await offers(preset)).get(id)
        const skill = await found?.entry.provider.get(found.candidate)
        return found && skill && { content: skill.content, folder: found.candidate.folder }
      },
    }))

    // The registry itself works without these three services; only the remote method needs them.
    ctx.inject(['typert', 'sessionQuery', 'tools'], scope => {
      scope.use('typert').expose('skill', {
        async list(request) {
          const { sessionId } = request as { sessionId: string }
          const { agentPreset: preset } = (await scope.use('sessionQuery').readSession(sessionId)).session
          if (scope.use('tools').limited(preset)) return { items: [] }
          const skills = await scope.use('skills').list(preset)
          return { items: skills.map(({ id, name, description }) => ({ id, name, description })) }
        },
      })
    })
  },
}

/** Offers the skills in a preset's folder and the user's own. */
export const skillFilesystem: HostPlugin<{ bundledSkillDir?: string } | undefined> = {
  name: 'skill-filesystem',
  inject: ['skills', 'environment'],
  apply(ctx, config) {
    ctx.use('skills').registerProvider(
      control =>
        new FileSystemSkillProvider(ctx, control, {
          providerName: 'skill-filesystem',
          bundledSkillDir: config?.bundledSkillDir,
        }),
    )
  },
}

const MAX_LISTED = 60

/** The other files of a skill's folder, for the model to read or run when the instructions say so. */
async function filesOf(folder: string): Promise<string[]> {
  // A folder that can't be read counts as empty, so the instructions still arrive, without a file
  // list.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  // Paths become relative to the folder, with forward slashes. For `/s/plan`, a file `a.mjs` in
  // `/s/plan/scripts` gives `scripts/a.mjs`; one directly in the folder first gives `/a.md` and
  // then loses the slash.
  const files = entries
    .filter(entry => entry.isFile() && entry.name !== skillFile)
    .map(entry => `${entry.parentPath.slice(folder.length + 1)}/${entry.name}`.replace(/^\//, '').replaceAll('\\', '/'))
  return files.sort().slice(0, MAX_LISTED)
}

/** The tool that loads a skill, and the list of skills in the prompt, which holds names and descriptions only. */
export const toolSkill: HostPlugin = {
  name: 'tool-skill',
  inject: ['skills', 'tools', 'environment'],
  apply(ctx) {
    ctx.use('tools').register(
      defineTool<{ name: string }, string>({
        name: 'skill',
        label: '查看技能',
        description: '读取一个技能的完整说明。任务与技能列表中的某一项相符时，先读取它，再照着做。',
        parameters: { name: { type: 'string', description: '技能列表中的名称', required: true, maxLength: 120 } },
        async execute({ name }, { agent }) {
          // The prompt says that users write `/name`, so a name such as `/plan` has to find
          // `plan`.
          const skill = await ctx.use('skills').load(agent.options.preset, name.trim().replace(/^\//, ''))
          if (!skill) throw new Failure(`没有名为“${name}”的技能，请从技能列表中选择`)
          if (!skill.folder) return skill.content
          const files = await filesOf(skill.folder)
          const listed = files.length ? `\n同一文件夹中还有：\n${files.map(file => `- ${file}`).join('\n')}` : ''
          const own = `用户自己的技能放在：${ownSkillsOf(ctx.use('environment').home)}`
          return `${skill.content}\n\n---\n${own}\n这个技能的文件夹：${skill.folder}${listed}`
        },
      }),
    )
    ctx.on('system-prompt/assemble', async (_assembly, { agent }, next) => {
      // The rest of the assembly runs first, and the skills go after the contexts it returns.
      const assembly = await next()
      const { preset } = agent.options
      if (ctx.use('tools').limited(preset)) return assembly
      const skills = await ctx.use('skills').list(preset)
      if (!skills.length) return assembly
      // Line breaks in a description become single spaces, so that each skill stays one list item.
      const lines = skills.map(({ id, description }) => `- ${id}：${description.replace(/\s+/g, ' ')}`)
      const text = [
        '可用的技能（名称：适用情形）。任务符合时先用 skill 工具读取说明；用户写出“/名称”就是指定要用它。',
        ...lines,
      ].join('\n')
      return { ...assembly, contexts: [...assembly.contexts, { name: 'skills', text }] }
    })
  },
}
