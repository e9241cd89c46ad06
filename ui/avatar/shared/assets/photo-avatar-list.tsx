/*
 * Shows photo avatars in a searchable grid and writes choices and deletions into the shared
 * workflow state. The loaded list and its `refresh` come from the caller. A deletion passes
 * through the dialog, then the cloud, then the state. The asset to delete is kept with the scope
 * it was picked in, so a change of account or project closes the dialog.
 */
import { useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import type { LibraryAsset } from '#ui/creation/cloud/records.ts'
import type { useCloudAssets } from '#ui/creation/media/queries.ts'
import { effectiveAvatarId, type PhotoAsset, rebuildPhotoEditChain } from '#ui/creation/model/workflow/photo-edits.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/frame/notices/toasts.ts'
import { Button, LoadingFace, SearchInput } from '#ui/frame/parts/index.ts'
import { PhotoAvatarImage } from '../pictures/photo-avatar-image.tsx'
import { AssetDeleteDialog } from './asset-delete-dialog.tsx'
import { removeAssetReferences, switchAvatar } from './avatar-state.ts'
import { useWorkScope } from './use-work-scope.ts'

type PhotoAvatarListProps = ReturnType<typeof useCloudAssets> & { onChosen(): void }

/** The photo avatars, to be found, chosen and deleted. */
export function PhotoAvatarList({ assets, error, loading, refresh, onChosen }: PhotoAvatarListProps) {
  const { state, update } = useWorkflow()
  const { scope, isStill } = useWorkScope()
  const [search, setSearch] = useState('')
  const [leaving, setLeaving] = useState<{ asset: LibraryAsset; scope: string }>()
  const current = effectiveAvatarId(state)
  // An empty search matches every name; otherwise case counts.
  const shown = assets.filter(({ name }) => name.includes(search))

  function choose({ id }: LibraryAsset) {
    const photos: readonly PhotoAsset[] = assets
    // Works on the newest state, not the rendered one. The mode is set first, so `switchAvatar`
    // compares against the avatar in effect in image mode.
    update(now => rebuildPhotoEditChain(switchAvatar({ ...now, avatarMode: 'image' }, id), photos))
    onChosen()
  }
  async function remove({ id }: LibraryAsset) {
    // A rejection passes on to the dialog, which shows it and stays open.
    await cloudApi.deleteAsset(id)
    // The asset is gone from the cloud by now, but if the account or project changed meanwhile, or
    // the list was unmounted, the state on screen belongs to other work and is left alone.
    if (!isStill(scope)) return
    update(now => removeAssetReferences(now, id))
    toast.success('照片形象已删除')
    // Not awaited, so the dialog closes without waiting for the new list.
    void refresh()
  }
  return (
    <div className="stack">
      <div className="beside">
        <SearchInput
          aria-label="搜索照片形象"
          placeholder="搜索照片形象"
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
        <span className="quiet count-of">{assets.length} 个</span>
      </div>
      {loading && <LoadingFace />}
      <ul className="photo-grid">
        {shown.map(asset => (
          <li key={asset.id}>
            <button type="button" aria-pressed={asset.id === current} onClick={() => choose(asset)}>
              <PhotoAvatarImage id={asset.id} name={asset.name} />
              <span className="cut">{asset.name}</span>
            </button>
            <Button
              variant="link"
              size="sm"
              aria-label={`删除照片形象${asset.name}`}
              onClick={() => setLeaving({ asset, scope })}
            >
              删除
            </Button>
          </li>
        ))}
      </ul>
      {!loading && shown.length === 0 && (
        <p className="quiet" role="status">
          {assets.length > 0 ? '没有找到匹配的照片形象' : error || '暂无照片形象'}
        </p>
      )}
      <AssetDeleteDialog
        asset={leaving?.scope === scope ? leaving.asset : undefined}
        linked={leaving?.asset.id === current}
        onClose={() => setLeaving(undefined)}
        onDelete={remove}
      />
    </div>
  )
}
