/*
 * Shows the account's avatars as a searchable grid and switches the workflow to the one clicked. A
 * click goes through choose, which either switches at once or, when the rules ask for it, parks
 * the id until the user confirms in a dialog. The loaded list belongs to the page and comes in as
 * a prop, so uploading and managing are passed back up through callbacks. Search text, the
 * enlarged picture and the id awaiting confirmation are local and are lost when the component
 * unmounts.
 */
import { Ellipsis, Maximize2, Plus, Search, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { searchedText } from '#common/checks.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { useCloudAssets } from '#ui/creation/media/queries.ts'
import { effectiveAvatarId } from '#ui/creation/model/workflow/photo-edits.ts'
import { AvatarPreviewDialog, AvatarThumbnail, IconButton, switchAvatar } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import {
  Button,
  ConfirmDialog,
  EmptyFace,
  FailedFace,
  LoadingFace,
  MediaCard,
  MediaGrid,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import { needsAvatarSwitchConfirm } from './rules.ts'

type LibraryProps = {
  library: ReturnType<typeof useCloudAssets>
  onUpload(): void
  onManage(): void
}

/** The account's avatars, of which one speaks in the video. */
export function AvatarLibrary({ library, onUpload, onManage }: LibraryProps) {
  const { state, update } = useWorkflow()
  const { assets, loading, error, refresh } = library
  // Undefined means that the search field is closed, an empty text that it is open but blank. The
  // face for no matches appears only once there is text; a blank search over an empty library
  // shows the usual invitation to upload.
  const [search, setSearch] = useState<string>()
  // Part of each card's key: going from 'a1:0' to 'a1:1' makes React mount the card and its
  // thumbnail anew, even if the asset itself is unchanged.
  const [refreshes, setRefreshes] = useState(0)
  const [enlarged, setEnlarged] = useState<LibraryAsset>()
  // The id waiting for confirmation; empty while there is none. It also opens and closes the
  // dialog.
  const [wanted, setWanted] = useState('')
  const current = effectiveAvatarId(state)
  const searching = search !== undefined
  const shown = assets.filter(({ name }) => name.includes(searchedText(search ?? '')))
  // The current avatar when the search has filtered its card out. It is then named above the grid,
  // so the user still sees what is in use. Undefined if its card is visible or the library doesn't
  // hold it.
  const hidden = assets.find(asset => asset.id === current && !shown.includes(asset))

  function choose(id: string) {
    // Choosing the current avatar again must not count as a switch, which could cost the user the
    // video already made.
    if (id === current) return
    if (needsAvatarSwitchConfirm(state, id)) setWanted(id)
    else update(now => switchAvatar(now, id))
  }
  function renew() {
    setRefreshes(count => count + 1)
    void refresh()
  }

  // Cards are tested for first, so an error or a running reload doesn't replace avatars that can
  // still be shown. With none to show, an error comes before loading, and loading before the empty
  // faces.
  return (
    <section className="sheet avatar-library" aria-labelledby="my-avatars">
      <header className="beside">
        <h2 id="my-avatars">我的形象</h2>
        {searching && (
          <SearchInput
            aria-label="搜索形象"
            placeholder="搜索形象"
            autoFocus
            value={search}
            onChange={({ target }) => setSearch(target.value)}
          />
        )}
        <IconButton
          label={searching ? '清除形象搜索' : '搜索形象'}
          onClick={() => setSearch(searching ? undefined : '')}
        >
          {searching ? <X className="icon" /> : <Search className="icon" />}
        </IconButton>
        <Button variant="outline" size="sm" onClick={onUpload}>
          上传形象
        </Button>
        <Menu>
          <MenuTrigger asChild>
            <IconButton label="更多形象操作">
              <Ellipsis className="icon" />
            </IconButton>
          </MenuTrigger>
          <MenuContent align="end">
            <MenuItem onSelect={onManage}>形象管理</MenuItem>
            <MenuItem onSelect={renew}>刷新形象</MenuItem>
          </MenuContent>
        </Menu>
      </header>

      {hidden && <p className="small quiet cut">当前形象：{hidden.name}</p>}
      {shown.length > 0 ? (
        <MediaGrid label="形象" className="scrolls avatar-cards">
          {shown.map(asset => (
            <AvatarChoice
              key={`${asset.id}:${refreshes}`}
              asset={asset}
              chosen={asset.id === current}
              onChoose={() => choose(asset.id)}
              onEnlarge={() => setEnlarged(asset)}
            />
          ))}
          <button type="button" className="upload" onClick={onUpload}>
            <Plus className="icon" />
            上传新形象
          </button>
        </MediaGrid>
      ) : error ? (
        <FailedFace title="暂时无法读取形象" text={error} onRetry={renew} />
      ) : loading ? (
        <LoadingFace label="正在加载数字人形象…" />
      ) : search ? (
        <EmptyFace title="暂无匹配的数字人形象" />
      ) : (
        <EmptyFace
          drawing={<ModeDrawing name="avatar" />}
          title="暂无数字人形象"
          action={<Button onClick={onUpload}>上传新形象</Button>}
        />
      )}

      <AvatarPreviewDialog asset={enlarged} onClose={() => setEnlarged(undefined)} />
      <ConfirmDialog
        open={wanted !== ''}
        title="重新设计形象"
        text="重新选择形象会清除已生成的数字人视频及其后续剪辑结果。确定继续吗？"
        confirmLabel="继续更换"
        onCancel={() => setWanted('')}
        onConfirm={() => {
          // A second click can reach the dialog while it fades.
          if (wanted) update(now => switchAvatar(now, wanted))
          // Closes the dialog and at the same time disarms it: a further confirmation finds no id.
          setWanted('')
        }}
      />
    </section>
  )
}

/**
 * The const assertion keeps the literal types; widened to string, these values wouldn't fit the
 * options of toLocaleDateString.
 */
const day = { year: 'numeric', month: '2-digit', day: '2-digit' } as const

/** The avatar's kind and date. */
function descriptionOf({ kind, camera_mode, created_at }: LibraryAsset): string {
  // Any camera_mode other than 'dual', a missing one included, is described as a single camera.
  // The date below is multiplied by 1000 because created_at counts seconds and Date takes
  // milliseconds.
  const form = kind === 'photo' ? ['照片形象'] : ['免训练形象', camera_mode === 'dual' ? '双镜头' : '单镜头']
  // The no-break space keeps the separator at the end of a line, not at the beginning of the next.
  return [...form, new Date(created_at * 1000).toLocaleDateString('zh-CN', day)].join('\u00a0· ')
}

type ChoiceProps = { asset: LibraryAsset; chosen: boolean; onChoose(): void; onEnlarge(): void }

function AvatarChoice({ asset, chosen, onChoose, onEnlarge }: ChoiceProps) {
  const card = useRef<HTMLButtonElement>(null)
  // Also runs when the card mounts, so the chosen card is brought into view on opening and after
  // renew has remounted the cards. 'nearest' doesn't scroll when the card is already fully
  // visible.
  useEffect(() => {
    if (chosen) card.current?.scrollIntoView({ block: 'nearest' })
  }, [chosen])
  return (
    <MediaCard
      ref={card}
      picture={<AvatarThumbnail asset={asset} portrait />}
      ratio="9 / 16"
      title={asset.name}
      text={descriptionOf(asset)}
      chosen={chosen}
      onClick={onChoose}
      tools={
        <IconButton label={`查看${asset.name}大图`} onClick={onEnlarge}>
          <Maximize2 className="icon" />
        </IconButton>
      }
    />
  )
}
