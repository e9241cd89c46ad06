/*
 * Draws a work's card from a view that describeWork has prepared. WorkCard takes the texts and the
 * enabled actions from that view and hands clicks to its callbacks, so it holds no state of the
 * work itself. Status follows a job's percentage and WorkThumbnail reads a store of its own, so
 * both can change between two refreshes of the list. A deletion goes through WorkMenu, which
 * reports it only after the menu has closed.
 */
import { Check, Clock, Download, Ellipsis, Image, PencilLine, Play, Trash2 } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import type { SavedArtifact } from '#common/bridge/records.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { developmentOrigin } from '#ui/kit/desktop/bridge.ts'
import { Button, classes, Menu, MenuContent, MenuItem, MenuTrigger, Spinner, Tool } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { callCloud } from '../../cloud/call-cloud.ts'
import { isImageFile } from '../../model/works/works.ts'
import { useJobPercent } from '../../orders/use-generation.ts'
import type { CardStatus, WorkCardView } from './card.ts'
import { createThumbnail } from './thumbnails.ts'

/**
 * A failure has no entry, since Status shows it as a paragraph instead of a badge.
 */
const looks: Record<Exclude<CardStatus['look'], 'failed'>, { look?: string; icon?: ReactNode }> = {
  running: { look: 'now', icon: <Spinner /> },
  waiting: { icon: <Clock className="icon" /> },
  saved: { look: 'done', icon: <Check className="icon" /> },
  completed: { look: 'done' },
  unmade: {},
  expired: {},
}

/**
 * A download looks running too, but statusOf gives a jobId only for work in the cloud. A
 * percentage of 0 is shown, since only undefined hides it. The title holds the whole text of a
 * failure in case the paragraph is cut short.
 */
function Status({ text, look, jobId, onMade }: CardStatus & { onMade(): void }) {
  const percent = useJobPercent(jobId, onMade)
  return look === 'failed' ? (
    <p className="small trouble" title={text}>
      {text}
    </p>
  ) : (
    <span className={classes('badge', looks[look].look)}>
      {looks[look].icon}
      {text}
      {percent !== undefined && ` ${percent}%`}
    </span>
  )
}

type WorkCardProps = {
  work: WorksItem
  view: WorkCardView
  /**
   * Passed on as the thumbnail's refreshToken: a new number makes it read again even if the work
   * is the same.
   */
  refreshes: number
  /** Work is running, so no project can be opened. */
  locked: boolean
  /** Whether this work or another one is being retried. */
  retrying: 'this' | 'other' | null
  /** Called when the work's job has ended, to refresh the list. */
  onMade(): void
  onPreview(): void
  onRetry(): void
  onEdit(): void
  onDownload(): void
  onDelete(): void
}

export function WorkCard(props: WorkCardProps) {
  const { work, view, refreshes, locked, retrying } = props
  const { title } = work
  // Unique to this card, so that aria-labelledby finds its own title among those of the other
  // cards.
  const heading = useId()
  // Goes into aria-disabled rather than disabled, so the button can still be focused and show the
  // tip that explains it. It also still receives clicks, which is why onClick checks this value
  // itself.
  const cantEdit = locked || !view.canEdit
  return (
    <li className="sheet work-card" aria-labelledby={heading} title={title}>
      {/* Covers the whole card, below the other buttons. */}
      <button
        type="button"
        className="preview"
        aria-label={`预览${title}`}
        disabled={!view.preview}
        onClick={props.onPreview}
      >
        <span className="picture">
          <WorkThumbnail project={work} local={view.picture} refreshToken={refreshes} />
        </span>
        {view.preview && !isImageFile(view.preview) && <Play className="icon play" />}
      </button>
      <h2 id={heading}>{title}</h2>
      <Status {...view.status} onMade={props.onMade} />
      {/* No title here: the buttons have tooltips of their own. */}
      <div className="tools" title="">
        {view.canRetry && (
          <Button
            variant="secondary"
            size="sm"
            busy={retrying === 'this'}
            disabled={retrying === 'other'}
            onClick={props.onRetry}
          >
            {retrying === 'this' ? '重试中…' : '重试'}
          </Button>
        )}
        {view.hasProject && (
          <Tool
            label={`重新编辑${title}`}
            tip={view.canEdit ? '编辑' : '此历史作品没有可恢复的工程资料'}
            aria-disabled={cantEdit}
            onClick={() => !cantEdit && props.onEdit()}
          >
            <PencilLine className="icon" />
          </Tool>
        )}
        <Tool label={`下载${title}`} tip="下载" disabled={!view.canDownload} onClick={props.onDownload}>
          <Download className="icon" />
        </Tool>
        <WorkMenu title={title} onDelete={props.onDelete} />
      </div>
    </li>
  )
}

function WorkMenu({ title, onDelete }: { title: string; onDelete(): void }) {
  // The dialog opens only after the menu has closed: their focus traps would conflict.
  const chosen = useRef(false)
  return (
    <Menu>
      <MenuTrigger asChild>
        <Tool label={`更多操作${title}`} tip="更多操作">
          <Ellipsis className="icon" />
        </Tool>
      </MenuTrigger>
      <MenuContent
        align="end"
        onCloseAutoFocus={() => {
          // The menu calls this whenever it closes, with or without a choice, and the ref tells
          // the two apart.
          if (chosen.current) onDelete()
          // Without the reset, closing the menu later without a choice would call onDelete again.
          chosen.current = false
        }}
      >
        <MenuItem
          destructive
          onSelect={() => {
            // Selecting an item also closes the menu, which then leads to onCloseAutoFocus. A ref
            // is enough, as nothing is drawn from it.
            chosen.current = true
          }}
        >
          <Trash2 className="icon" />
          删除作品
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}

/** The skeleton of a loading card. */
export const WaitingCard = () => (
  <li className="sheet work-card" aria-hidden="true">
    <span className="skeleton" />
    <span className="skeleton" />
    <span className="skeleton" />
  </li>
)

/** The thumbnail of a work: `local`, else the cloud's. Another `refreshToken` reads it again. */
export function WorkThumbnail(props: { project: WorksItem; local?: SavedArtifact; refreshToken: number }) {
  const { project, local, refreshToken } = props
  // Kept in state so that one thumbnail lasts as long as the card is mounted. Its candidates and
  // the lost local URL must outlive a refresh, or an unchanged picture would be loaded again and a
  // deleted file tried again.
  const [thumbnail] = useState(() =>
    createThumbnail({ ask: path => callCloud('GET', path), developmentOrigin: developmentOrigin() }),
  )
  const { url } = useStore(thumbnail.store)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the token only triggers the effect
  useEffect(() => {
    // The cleanup runs before the next show as well as on unmounting. It makes a pending answer
    // outdated, so a late one can't replace a newer picture. The thumbnail can be used again
    // afterwards, because the next show starts a load with a number of its own.
    thumbnail.show(project, local?.url)
    return thumbnail.close
  }, [thumbnail, project, local?.url, refreshToken])
  if (!url) return <Image className="icon" aria-hidden="true" />
  // The handler reports the URL of this render. If the store has moved on to another one
  // meanwhile, failed ignores the report and no candidate is skipped by mistake.
  return <img src={url} alt="作品封面" draggable={false} onError={() => thumbnail.failed(url)} />
}
