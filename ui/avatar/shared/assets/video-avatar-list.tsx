/*
 * Loads the filmed avatars itself and shows them as searchable cards. A deletion asks first,
 * removes the asset in the cloud, clears it from the workflow state if it was chosen, and then
 * reloads the list.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { askFirst } from '#ui/creation/cloud/ask-first.tsx'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import type { LibraryAsset } from '#ui/creation/cloud/records.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { cleanBridgeError } from '#ui/creation/model/requests/failures.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/frame/notices/toasts.ts'
import { LoadingFace, SearchInput } from '#ui/frame/parts/index.ts'
import { IconButton } from '../layout/controls.tsx'
import { AvatarCard } from './avatar-card.tsx'

/** The filmed avatars, to be found and deleted. */
export function VideoAvatarList() {
  const { assets, error, loading, refresh } = useCloudAssets('avatar')
  const { update } = useWorkflow()
  const [search, setSearch] = useState('')
  // Part of each card's key: raising it mounts all cards anew, so a refresh also discards what
  // they hold, even where the asset itself is unchanged.
  const [round, setRound] = useState(0)
  // One flag for all cards, so each of them learns that a deletion is running.
  const [deleting, setDeleting] = useState(false)
  const shown = assets.filter(({ name }) => name.includes(search))

  async function remove({ id, name }: LibraryAsset) {
    // Asked before the flag is set, so a refusal leaves nothing to undo.
    if (!(await askFirst({ title: `确定删除“${name}”吗？`, confirmLabel: '删除', destructive: true }))) return
    setDeleting(true)
    try {
      await cloudApi.deletePipAsset(id)
      // Another avatar may have been chosen during the request, so the newest state is compared
      // and only the deleted id is cleared.
      update(state => (state.avatarId === id ? { ...state, avatarId: '' } : state))
      toast.success('形象素材已删除')
      // Awaited so that the cards stay marked as deleting until the list has been reloaded.
      await refresh()
    } catch (failure) {
      toast.error(cleanBridgeError(failure, '删除失败'))
    }
    setDeleting(false)
  }
  return (
    <div className="stack">
      <div className="beside">
        <SearchInput
          aria-label="搜索视频形象"
          placeholder="搜索视频形象"
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
        <IconButton
          label="刷新视频列表"
          onClick={() => {
            void refresh()
            setRound(round + 1)
          }}
        >
          <RefreshCw className="icon" />
        </IconButton>
      </div>
      {loading && <LoadingFace />}
      <div className="avatar-grid">
        {shown.map(asset => (
          <AvatarCard
            key={`${asset.id}:${round}`}
            asset={asset}
            deleting={deleting}
            onDelete={() => void remove(asset)}
          />
        ))}
      </div>
      {!loading && shown.length === 0 && (
        <p className="quiet" role="status">
          {error || (assets.length > 0 ? '没有找到匹配的视频形象' : '暂无视频形象')}
        </p>
      )}
    </div>
  )
}
