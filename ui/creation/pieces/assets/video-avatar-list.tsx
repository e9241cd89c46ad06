/*
 * Lists the filmed avatars with a search, a refresh button and deletion behind a confirmation. A
 * card only sets `leaving`, which opens the dialog; confirming it calls `remove`, which deletes in
 * the cloud, frees the workflow from the avatar and reloads the list. The search text comes from
 * the parent, so it can outlive this component.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { ConfirmDialog, DialogBody, MediaGrid, SearchInput, useLastShown } from '#ui/kit/parts/index.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { useCloudAssets } from '../../media/queries.ts'
import { useWork, useWorkflow } from '../../workspace/workflow.tsx'
import { IconButton } from '../layout/controls.tsx'
import { AvatarCard } from './avatar-card.tsx'
import { ListFace } from './list-face.tsx'

/** The filmed avatars, to be found and deleted. */
export function VideoAvatarList({ search, onSearch }: { search: string; onSearch(text: string): void }) {
  const videos = useCloudAssets('avatar')
  const { update } = useWorkflow()
  const work = useWork()
  const [round, setRound] = useState(0)
  const [leaving, setLeaving] = useState<LibraryAsset>()
  // Shared by the dialog, which shows it as busy, and by every card, not just the one being
  // deleted.
  const [deleting, setDeleting] = useState(false)
  const named = useLastShown(leaving)
  // Matches the text exactly as typed, including case and spaces.
  const shown = videos.assets.filter(({ name }) => name.includes(search))

  async function remove({ id }: LibraryAsset) {
    setDeleting(true)
    await work.run(
      cloudApi.deletePipAsset(id),
      () => {
        update(state => (state.avatarId === id ? { ...state, avatarId: '' } : state))
        // Returned so that the outer run can wait for the refresh; the success toast is given as
        // its follow-up.
        return work.run(videos.refresh(), () => toast.success('形象素材已删除'))
      },
      failure => toast.error(cleanBridgeError(failure, '删除失败')),
    )
    setDeleting(false)
    // Closes the dialog only at the end, so it stays open and busy while the deletion runs.
    setLeaving(undefined)
  }
  return (
    <>
      <div className="beside manager-search">
        <SearchInput
          aria-label="搜索视频形象"
          placeholder="搜索视频形象"
          value={search}
          onChange={event => onSearch(event.target.value)}
        />
        <IconButton
          label="刷新视频列表"
          onClick={() => {
            void videos.refresh()
            // Doesn't wait for the refresh: the cards are remounted at once with the present list,
            // and the new list replaces it when it arrives.
            setRound(round + 1)
          }}
        >
          <RefreshCw className="icon" />
        </IconButton>
      </div>
      <DialogBody>
        {shown.length === 0 ? (
          <ListFace list={videos} none="暂无视频形象" noMatch="没有找到匹配的视频形象" />
        ) : (
          <MediaGrid label="视频形象" least={160}>
            {shown.map(asset => (
              <AvatarCard
                key={`${asset.id}:${round}`}
                asset={asset}
                deleting={deleting}
                onDelete={() => setLeaving(asset)}
              />
            ))}
          </MediaGrid>
        )}
      </DialogBody>
      <ConfirmDialog
        open={leaving !== undefined}
        title={`确定删除“${named?.name}”吗？`}
        confirmLabel="删除"
        destructive
        busy={deleting}
        onConfirm={() => leaving && void remove(leaving)}
        onCancel={() => setLeaving(undefined)}
      />
    </>
  )
}
