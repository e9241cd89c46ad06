/*
 * Lists the user's cloud media of certain kinds and puts a chosen one into the remix draft.
 * `useLibrary` yields assets, an error, or neither while it is loading, and the dialog has a face
 * for each case. `from` decides which kinds are listed as well as which part of the draft takes
 * the choice.
 */
import { useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { ChoiceDialog, EmptyFace, FailedFace, LoadingFace, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { RemixAssetThumbnail } from '../asset-thumbnail.tsx'
import { withAsset } from '../flows/imports.ts'
import { MOST_MATERIALS, type RemixAsset, remixAsset } from '../model/draft.ts'
import { remixFailureText } from '../model/job.ts'
import { choiceState, type LibraryKind, lengthText, libraries } from '../model/words.ts'
import type { RemixView } from '../use-remix.ts'

/** The user's media of these kinds, or why they can't be listed. */
export function useLibrary(kinds: readonly string[]) {
  const [listed, setListed] = useState<{ assets?: readonly RemixAsset[]; error?: string }>({})
  const [round, setRound] = useState(0)
  // The effect depends on this joined text and not on the array, so a caller may pass a new array
  // of the same kinds at each render without starting another read.
  const wanted = kinds.join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another round reads it again
  useEffect(() => {
    // Belongs to this run of the effect alone. After a change of kinds, a retry or unmounting, an
    // older answer finds it false and is dropped, so it can't replace a newer list.
    let current = true
    // What was picked here and uploaded meanwhile is still the same medium.
    const listing = cloudApi.assets().then(cloudApi.localizeMedia)
    listing.then(
      all =>
        current && setListed({ assets: all.filter(({ kind }) => wanted.split(',').includes(kind)).map(remixAsset) }),
      error => current && setListed({ error: remixFailureText(error) }),
    )
    return () => {
      current = false
    }
  }, [wanted, round])
  function again() {
    // Clearing drops the old error, so the loading face shows again; the new round then makes the
    // effect run.
    setListed({})
    setRound(round + 1)
  }
  return { ...listed, again }
}

type LibraryDialogProps = RemixView & { from: LibraryKind; onClose(): void }

/** Takes media from the user's library. Materials are taken one after another, a sound ends the choice. */
export function LibraryDialog({ remix, state, locked, from, onClose }: LibraryDialogProps) {
  const { draft } = state
  const { kinds, text } = libraries[from]
  const { assets, error, again } = useLibrary(kinds)
  // Only the pool can be full. The voice and the sound hold one asset each, which a new choice
  // replaces.
  const isFull = from === 'pool' && draft.materials.length >= MOST_MATERIALS

  function choose(asset: RemixAsset) {
    if (from === 'pool') return remix.update(withAsset(draft, asset, 'add'))
    remix.update(from === 'oral' ? { oral: asset } : { audio: asset })
    onClose()
  }
  function content() {
    // Has to come before the next test: after a failure `assets` is undefined too, and the loading
    // face would stay for good.
    if (error !== undefined) return <FailedFace title="素材库暂时无法读取" text={error} onRetry={again} />
    if (!assets) return <LoadingFace />
    if (assets.length === 0) return <EmptyFace title="素材库里还没有合适的素材" text="可以先从本地添加。" />
    return (
      <MediaGrid label="素材库">
        {assets.map(asset => {
          // This label also steers the card: anything but '选择' disables it, so that wording has to
          // match what `choiceState` returns.
          const choice = choiceState(asset, from, draft)
          return (
            <MediaCard
              key={asset.id}
              picture={<RemixAssetThumbnail asset={asset} />}
              title={asset.name}
              text={`${choice} · ${lengthText(asset.duration)}`}
              disabled={choice !== '选择' || locked || isFull}
              onClick={() => choose(asset)}
            />
          )
        })}
      </MediaGrid>
    )
  }
  return (
    <ChoiceDialog
      title="从素材库选择"
      text={text}
      note={from === 'pool' && `已添加 ${draft.materials.length} / ${MOST_MATERIALS} 份`}
      cancelLabel="完成"
      onClose={onClose}
    >
      {content()}
    </ChoiceDialog>
  )
}
