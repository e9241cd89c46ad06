/*
 * Puts a sample file into the library through the bridge call that the page itself offers, so the
 * program must be running with its page loaded.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { UploadKind } from '#common/bridge/records.ts'
import { type RunningProgram, samples } from './program.ts'

/** Adds a sample to the user's library and answers its id. */
export const addSample = (program: RunningProgram, kind: UploadKind, sample: string, name = sample): Promise<string> =>
  program.page.evaluate(
    async ([kind, name, text]) => {
      // The bytes cross into the page as base64 text; atob yields one character per byte, with
      // codes 0 to 255.
      const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
      const asset = await window.dovrelDesktop?.cloudUpload({ kind, name, bytes })
      return (asset as { id: string }).id
    },
    [kind, name, readFileSync(join(samples, sample), 'base64')] as const,
  )
