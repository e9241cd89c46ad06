import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { rolldown } from 'rolldown'
import { readerFile } from '../tools/files/aside.ts'

/** A runtime's folder with nothing in it but the reader of documents, for hosts that run from the sources. */
export async function readerRuntime() {
  const root = await mkdtemp(join(tmpdir(), 'agent-runtime-'))
  const bundle = await rolldown({ cwd: process.cwd(), input: 'platform/agent/tools/files/reader.ts', platform: 'node' })
  await bundle.write({ file: join(root, 'vav', readerFile), format: 'es', codeSplitting: false })
  return { root, remove: () => rm(root, { recursive: true, force: true }) }
}
