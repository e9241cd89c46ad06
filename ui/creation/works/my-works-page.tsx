import { Link } from '@tanstack/react-router'
import { RefreshCw } from 'lucide-react'
import { useRef, useState, useSyncExternalStore } from 'react'
import type { SessionScope } from '#common/account.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { Button, EmptyFace, FailedFace, Pager, Tool } from '#ui/frame/parts/index.ts'
import { useSession } from '#ui/frame/session/session-context.ts'
import { catchFocus } from '#ui/frame/shell/shell-effects.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { useDownloadQueue } from '../workspace/download-queue.tsx'
import { AuthorisationNotice } from './authorisation-notice.tsx'
import { describeWork } from './card.ts'
import { DeleteDialog } from './delete-dialog.tsx'
import { DownloadDialog } from './download-dialog.tsx'
import { DownloadFolderSettings } from './download-folder.tsx'
import { createWorkPreviewer } from './preview.ts'
import { useWorkActions } from './use-work-actions.ts'
import { useWorksList } from './use-works-list.ts'
import { WaitingCard, WorkCard } from './work-card.tsx'
import { WorkPreview } from './work-preview.tsx'
import { WorksFilters } from './works-filters.tsx'
import { WORKS_PER_PAGE, type WorksListState } from './works-list.ts'
import './works.css'

/** "我的作品": everything that the user has made or is having made. */
export function MyWorksPage() {
  const { user, generation } = useSession()
  return user ? <Works ownerId={user.id} generation={generation} /> : <NoWorks />
}

function Works(account: SessionScope) {
  const { list, state } = useWorksList(account)
  const { works, total, offset, refreshes, loading, error } = state
  const { projects } = useCreationWorkspace()
  const { tasks } = useDownloadQueue()
  const { locked, retrying, edit, retry } = useWorkActions(account, list)
  const [previewer] = useState(() => createWorkPreviewer({ shelf: list.read, media: cloudApi.media }))
  const preview = useSyncExternalStore(previewer.subscribe, previewer.read)
  const [asked, setAsked] = useState<{ about: 'download' | 'delete'; work: WorksItem } | null>(null)
  const grid = useRef<HTMLUListElement>(null)
  const turnTo = async (page: number) => {
    if (loading) return
    await list.turnTo(page)
    grid.current?.parentElement?.scrollIntoView()
  }
  const closeDialog = () => {
    setAsked(null)
    catchFocus(grid.current)
  }

  return (
    <>
      {preview && <WorkPreview state={preview} previewer={previewer} />}
      <div className="works" hidden={preview !== null}>
        <header className="page-head">
          <h1>我的作品</h1>
          <p className="quiet">
            <b>温馨提示</b> 图片、视频作品都在这里，云端文件有保存期限，请及时下载。
          </p>
          <div className="head-tools push">
            <DownloadFolderSettings />
            <Tool label="刷新" busy={loading} onClick={list.refresh}>
              <RefreshCw className="icon" />
            </Tool>
          </div>
        </header>
        <WorksFilters list={list} state={state} />
        {works.length === 0 ? (
          <InPlaceOfWorks state={state} onRetry={list.refresh} />
        ) : (
          <>
            {error && (
              <p className="trouble" role="alert">
                {error}{' '}
                <Button variant="link" onClick={list.refresh}>
                  重试
                </Button>
              </p>
            )}
            <ul ref={grid} className="works-grid" tabIndex={-1} aria-label="作品" aria-busy={loading}>
              {works.map(work => {
                const view = describeWork(work, state, tasks, projects)
                return (
                  <WorkCard
                    key={work.id}
                    {...{ work, view, refreshes, locked }}
                    retrying={retrying === null ? null : retrying === work.job_id ? 'this' : 'other'}
                    onPreview={() => previewer.open(work)}
                    onRetry={() => retry(work)}
                    onEdit={() => edit(work, view.needsAuthorisation)}
                    onDownload={() => setAsked({ about: 'download', work })}
                    onDelete={() => setAsked({ about: 'delete', work })}
                  />
                )
              })}
            </ul>
          </>
        )}
        {total > 0 && (
          <footer className="beside" aria-disabled={loading}>
            <span className="quiet">共 {total} 个作品</span>
            <Pager page={offset / WORKS_PER_PAGE + 1} pages={Math.ceil(total / WORKS_PER_PAGE)} onPage={turnTo} />
          </footer>
        )}
      </div>
      {asked?.about === 'download' && <DownloadDialog work={asked.work} shelf={state} onClose={closeDialog} />}
      {asked?.about === 'delete' && <DeleteDialog {...{ account, list }} work={asked.work} onClose={closeDialog} />}
      <AuthorisationNotice {...account} />
    </>
  )
}

const NoWorks = ({ filtered = false }) => (
  <EmptyFace
    title={filtered ? '没有找到符合条件的作品' : '还没有生成作品'}
    text="提交创作后，可在这里查看图片、视频及生成进度。"
    action={
      !filtered && (
        <Button asChild>
          <Link to="/">开始创作</Link>
        </Button>
      )
    }
  />
)

function InPlaceOfWorks({ state, onRetry }: { state: WorksListState; onRetry(): void }) {
  const { loading, error, keyword, status } = state
  if (loading)
    return (
      <>
        <p className="only-spoken" role="status">
          正在加载作品…
        </p>
        <ul className="works-grid" aria-hidden="true">
          {Array.from({ length: 12 }, (_, place) => (
            <WaitingCard key={String(place)} />
          ))}
        </ul>
      </>
    )
  if (error) return <FailedFace title={error} onRetry={onRetry} />
  return <NoWorks filtered={keyword !== '' || status !== 'all'} />
}
