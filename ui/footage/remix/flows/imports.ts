import type { SessionScope } from '#common/account.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type RemixAsset, type RemixDraft, remixAsset } from '../model/draft.ts'
import { type ImportPlace, importKindOf, importProblem } from '../model/imports.ts'
import { remixFailureText } from '../model/job.ts'
import { noTranscript, type RemixDesk } from './remix-state.ts'

/** The draft with a new medium in its place; one that is among the materials already isn't added twice. */
export function withAsset(draft: RemixDraft, asset: RemixAsset, place: ImportPlace): Partial<RemixDraft> {
  const { materials, mode } = draft
  if (place === 'sound') return mode === 'oral' ? { oral: asset } : { audio: asset }
  if (place !== 'add') return { materials: materials.map(each => (each.id === place.replaces ? asset : each)) }
  return materials.some(({ id }) => id === asset.id) ? {} : { materials: [...materials, asset] }
}

/** Takes files in. They stay on this machine until a request needs them. */
export function createImports({ needs, state, draft, update, tellTranscript, snapshot, run }: RemixDesk) {
  function scopeOf(): SessionScope | undefined {
    const { user, generation = 0 } = snapshot() ?? {}
    return user ? { ownerId: user.id, generation } : undefined
  }

  return {
    /** One that can't be taken is listed with its reason, and the others stay. */
    importFiles: (files: readonly File[], place: ImportPlace) =>
      run(
        'import',
        async signal => {
          const scope = scopeOf()
          if (files.length === 0 || !scope) return
          state.set({ importErrors: [] })
          for (const file of files) {
            try {
              const problem = importProblem(file, place, draft())
              if (problem) throw new Error(problem)
              const asset = remixAsset(await needs.upload(importKindOf(file), file, scope))
              if (signal.aborted) return
              update(withAsset(draft(), asset, place))
            } catch (error) {
              const failed = { name: file.name, error: remixFailureText(error) }
              state.set({ importErrors: [...state.read().importErrors, failed] })
            }
          }
        },
        needs.sayFailed,
      ),
    forgetImportErrors: () => state.set({ importErrors: [] }),

    /** Takes in a video whose words are wanted. */
    importTranscriptSource: (file: File) =>
      run(
        'import',
        async signal => {
          const scope = scopeOf()
          if (!scope) return
          const transcriptSource = remixAsset(await needs.upload('live_video', file, scope))
          if (signal.aborted) return
          update({ transcriptSource })
          tellTranscript(noTranscript)
        },
        error => tellTranscript({ status: cleanBridgeError(error, '视频导入失败') }),
      ),
  }
}
