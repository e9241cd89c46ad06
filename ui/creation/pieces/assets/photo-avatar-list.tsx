/*
 * Shows the photo avatars it is handed, narrowed by the search text, and lets the user choose or
 * delete one. Choosing rewrites the workflow state and then tells the parent through `onChosen`.
 * Deleting takes two steps: a card's button puts the asset in `leaving`, and the dialog then calls
 * `remove`, which chains the cloud deletion, the refresh and the clean-up of the state through
 * `work.run`. The search text belongs to the parent; only the pending deletion is kept here.
 */
import { useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, DialogBody, MediaCard, MediaGrid, SearchInput } from '#ui/kit/parts/index.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import type { useCloudAssets } from '../../media/queries.ts'
import { effectiveAvatarId, rebuildPhotoEditChain } from '../../model/workflow/photo-edits.ts'
import { useWork, useWorkflow } from '../../workspace/workflow.tsx'
import { PhotoAvatarImage } from '../pictures/photo-avatar-image.tsx'
import { AssetDeleteDialog } from './asset-delete-dialog.tsx'
import { removeAssetReferences, switchAvatar } from './avatar-state.ts'
import { ListFace } from './list-face.tsx'

type PhotoAvatarListProps = {
  photos: ReturnType<typeof useCloudAssets>
  search: string
  onSearch(text: string): void
  onChosen(): void
}

/** The photo avatars, to be found, chosen and deleted. */
export function PhotoAvatarList({ photos, search, onSearch, onChosen }: PhotoAvatarListProps) {
  const { assets, refresh } = photos
  const { state, update } = useWorkflow()
  const work = useWork()
  // The scope is noted at the click. Once `work.scope` differs from it, the dialog gets no asset,
  // so a question raised in one scope can't be answered in another.
  const [leaving, setLeaving] = useState<{ asset: LibraryAsset; scope: string }>()
  // Marks the chosen card and also tells the delete dialog whether the asset is in use.
  const current = effectiveAvatarId(state)
  // A plain substring match, so case counts: "li" doesn't find "Li Wei". The counter beside the
  // search shows all assets, not these.
  const shown = assets.filter(({ name }) => name.includes(search))

  function choose({ id }: LibraryAsset) {
    // The mode is set before `switchAvatar` sees the state, and the edit chain is rebuilt from its
    // result, so the three changes land in one update.
    update(now => rebuildPhotoEditChain(switchAvatar({ ...now, avatarMode: 'image' }, id), assets))
    onChosen()
  }
  const remove = ({ id }: LibraryAsset) =>
    // In a list that still holds the photo, its edits would be followed back to it.
    work.run(cloudApi.deleteAsset(id), () =>
      work.run(refresh(), () => {
        update(now => removeAssetReferences(now, id))
        toast.success('照片形象已删除')
      }),
    )
  return (
    <>
      <div className="beside manager-search">
        <SearchInput
          aria-label="搜索照片形象"
          placeholder="搜索照片形象"
          value={search}
          onChange={event => onSearch(event.target.value)}
        />
        <span className="quiet">{assets.length} 个</span>
      </div>
      <DialogBody>
        {shown.length === 0 ? (
          <ListFace list={photos} none="暂无照片形象" noMatch="没有找到匹配的照片形象" />
        ) : (
          <MediaGrid label="照片形象" least={120}>
            {shown.map(asset => (
              <MediaCard
                key={asset.id}
                picture={<PhotoAvatarImage id={asset.id} name={asset.name} />}
                title={asset.name}
                chosen={asset.id === current}
                onClick={() => choose(asset)}
                tools={
                  <Button
                    variant="outline"
                    size="sm"
                    aria-label={`删除照片形象${asset.name}`}
                    onClick={() => setLeaving({ asset, scope: work.scope })}
                  >
                    删除
                  </Button>
                }
              />
            ))}
          </MediaGrid>
        )}
      </DialogBody>
      <AssetDeleteDialog
        asset={leaving?.scope === work.scope ? leaving.asset : undefined}
        linked={leaving?.asset.id === current}
        onClose={() => setLeaving(undefined)}
        onDelete={remove}
      />
    </>
  )
}
