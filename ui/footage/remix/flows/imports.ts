import type { SessionScope } from '#common/account.ts'
import type { UploadKind } from '#common/bridge/records.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { MOST_MATERIALS, type RemixAsset, type RemixDraft, remixAsset } from '../model/draft.ts'
import { remixFailureText } from '../model/job.ts'
import { noTranscript, type RemixStore } from './remix-state.ts'

/** Where a picked file goes: the sound of the remix, the place of a material, or the end of the materials. */
export type ImportPlace = 'sound' | 'add' | { replaces: string }

/** Videos in the `accept` of a file input: on Linux the browser doesn't count .mov among `video/*`. */
export const VIDEOS = 'video/*,.mov'

const isOf = ({ type, name }: File, family: string, endings: RegExp) => type.startsWith(family) || endings.test(name)

function importKindOf(file: File): UploadKind {
  if (isOf(file, 'image/', /\.(?:png|jpe?g|webp)$/i)) return 'reference_image'
  return isOf(file, 'audio/', /\.(?:wav|mp3|flac|m4a)$/i) ? 'music' : 'live_video'
}

/** Why a file can't be imported to this place; undefined when it can. */
export function importProblem(file: File, place: ImportPlace, { mode, materials }: RemixDraft): string | undefined {
  if (place === 'add' && materials.length >= MOST_MATERIALS) return `最多添加 ${MOST_MATERIALS} 份画面素材`
  const kind = importKindOf(file)
  if (place !== 'sound') return kind === 'music' ? '画面素材需要视频或图片' : undefined
  if (mode === 'oral' && kind !== 'live_video') return '口播主片需要视频文件'
  return kind === 'reference_image' ? '请选择音频或视频声音' : undefined
}

/** The draft's changes for a new asset. One that is among the materials already isn't added twice. */
export function withAsset(draft: RemixDraft, asset: RemixAsset, place: ImportPlace): Partial<RemixDraft> {
  const { materials, mode } = draft
  if (place === 'sound') return mode === 'oral' ? { oral: asset } : { audio: asset }
  const isThere = materials.some(({ id }) => id === asset.id)
  if (place === 'add') return isThere ? {} : { materials: [...materials, asset] }
  const others = materials.filter(({ id }) => id !== asset.id || id === place.replaces)
  return { materials: others.map(each => (each.id === place.replaces ? asset : each)) }
}

/** Imports files. They stay on this machine until a request needs them. */
export function createImports({ needs, state, draft, update, tellTranscript, snapshot, run }: RemixStore) {
  function scopeOf(): SessionScope | undefined {
    const { user, generation = 0 } = snapshot() ?? {}
    return user ? { ownerId: user.id, generation } : undefined
  }

  return {
    /** A file that can't be imported is listed with its reason, and the others are imported all the same. */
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

    /** Imports a video that is to be transcribed. */
    importTranscriptSource: (file: File) =>
      run(
        'import',
        async signal => {
          const scope = scopeOf()
          if (!scope) return
          const transcriptSource = remixAsset(await needs.upload('live_video', file, scope))
          if (signal.aborted) return
          update({ transcriptSource, transcriptText: undefined })
          tellTranscript(noTranscript)
        },
        error => tellTranscript({ status: cleanBridgeError(error, '视频导入失败') }),
      ),
  }
}
