import { mkdtemp, realpath, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { rolldown } from 'rolldown'
import type { HostPlugin } from '../contract.ts'
import { FileSystemSkillProvider } from '../index.ts'
import { readerFile } from '../tools/files/run-task.ts'
import { startTestHost } from './host.ts'
import { scriptedModel } from './scripted-model.ts'

export type ToolHost = Awaited<ReturnType<typeof startToolHost>>

/** Builds a runtime folder that holds only the document reader, for a host that runs from the sources. */
async function buildReader(): Promise<string> {
  const root = await mkdtemp(join(tmpdir(), 'agent-runtime-'))
  const bundle = await rolldown({ cwd: process.cwd(), input: 'platform/agent/tools/files/reader.ts', platform: 'node' })
  await bundle.write({ file: join(root, 'vav', readerFile), format: 'es', codeSplitting: false })
  return root
}

/** Offers the skills in the home's folder `pack` as a package of the program does. */
const pack: HostPlugin = {
  inject: ['skills', 'environment'],
  apply(ctx) {
    const bundledSkillDir = join(ctx.use('environment').home, 'pack')
    const options = { providerName: 'pack', includeDefaultRoots: false, bundledSkillDir }
    ctx.use('skills').registerProvider(control => new FileSystemSkillProvider(ctx, control, options))
  },
}

/**
 * A test host whose built-in tools work in full, with the scripted model and the shipped skills in `files` (`pack/…`).
 */
export async function startToolHost(files: Record<string, string>) {
  const model = await scriptedModel()
  const runtimeRoot = await buildReader()
  const home = await realpath(await mkdtemp(join(tmpdir(), 'agent-home-')))
  const start = () => startTestHost({ modelUrl: model.url, home, files, plugins: [pack], runtimeRoot })
  let host = await start()
  return {
    model,
    host,
    runtimeRoot,
    workspace: join(home, 'workspace'),
    /** Ends the host, and starts another one with the same conversations. */
    async restart() {
      await host.stop()
      host = await start()
      return host
    },
    async stop() {
      await host.stop()
      await Promise.all([home, runtimeRoot].map(folder => rm(folder, { recursive: true, force: true })))
      model.close()
    },
  }
}
