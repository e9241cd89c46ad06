import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { HostContext } from '#platform/agent/contract.ts'
import { FileSystemSkillProvider } from '#platform/agent/index.ts'

/**
 * Creates a plugin that offers the skills in its own folder to the agents of every preset. `module` is the URL of
 * the plugin's own file. A guide in the pack (RUNTIME.md) is added to each of its skills.
 */
export const skillPack = (name: string, module: string, { guided = false } = {}) => ({
  name,
  inject: ['skills'] as const,
  apply(ctx: HostContext) {
    const guide = guided ? readFileSync(new URL('./RUNTIME.md', module), 'utf8').trim() : ''
    ctx.use('skills').registerProvider(control => {
      const bundledSkillDir = fileURLToPath(new URL('./skills', module))
      const options = { providerName: name, includeDefaultRoots: false, bundledSkillDir, watch: false }
      const provider = new FileSystemSkillProvider(ctx, control, options)
      if (!guide) return provider
      return {
        list: () => provider.list(),
        async get(candidate) {
          const skill = await provider.get(candidate)
          return skill && { ...skill, content: `${skill.content}\n\n${guide}` }
        },
        dispose: () => provider.dispose(),
      }
    })
  },
})
