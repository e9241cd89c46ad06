/*
 * Shows the works of the signed-in account with filters, a grid, a pager, a preview and the
 * dialogs to download or delete. A list controller holds the works and the current query; its
 * state flows down to the cards and controls, and their events go back to the list, the previewer
 * or the work actions. The controller is kept in a module variable so that it outlives a remount
 * of the page. Window events refresh it quietly when something changed elsewhere.
 */
import { Link } from '@tanstack/react-router'
import { RefreshCw, Search } from 'lucide-react'
import { type ComponentType, type FormEvent, Suspense, useEffect, useRef, useState } from 'react'
import type { SessionScope } from '#common/account.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import {
  Button,
  Checkbox,
  catchFocus,
  EmptyFace,
  FailedFace,
  Failure,
  Input,
  PageHead,
  Pager,
  Segments,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { callCloud } from '../cloud/call-cloud.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { localCoverOverride } from '../model/works/thumbnails.ts'
import { WORKS_STATUS_FILTERS } from '../model/works/works.ts'
import { workspaceActions } from '../workspace/actions.ts'
import { useCreationWorkspace, useWorkspaceValue } from '../workspace/creation-workspace.tsx'
import { draftStorage } from '../workspace/projects/crash-safe-storage.ts'
import { DeleteDialog } from './actions/delete-dialog.tsx'
import { useWorkActions } from './actions/use-work-actions.ts'
import { type AuthorisationNote, authorisation } from './actions/work-actions.ts'
import { describeWork } from './card/card.ts'
import { WaitingCard, WorkCard } from './card/work-card.tsx'
import { DownloadDialog } from './downloads/download-dialog.tsx'
import { DownloadFolderSettings } from './downloads/download-folder.tsx'
import { useDownloadQueue } from './downloads/download-queue.tsx'
import { GENERATED_SAVED } from './downloads/downloads.ts'
import { createWorkPreviewer } from './preview.ts'
import { WorkPreview } from './work-preview.tsx'
import { createWorksList, WORKS_PER_PAGE, type WorksList, type WorksListState } from './works-list.ts'
import './works.css'

/**
 * Ties a list to one account: the owner's id is fixed in its bridge calls and its draft covers, so
 * another account needs a list of its own.
 */
const listOf = ({ ownerId }: SessionScope): WorksList =>
  createWorksList({
    ask: path => callCloud('GET', path),
    savedFiles: ids => getDesktopBridge().getSavedArtifacts({ ownerId, ids }),
    ownCopies: ids => getDesktopBridge().getProjectMedia({ ownerId, ids }),
    saveDraft: workspaceActions.flush,
    withDraftCover: work => localCoverOverride(work, ownerId, draftStorage()),
  })

/** Opening or deleting a project remounts the page, which then reuses this list. */
let shown: (SessionScope & { list: WorksList }) | null = null

/**
 * The second is sent by the download queue after each saved file, so that the list can take note
 * of files that are now on disk.
 */
const changes = ['focus', GENERATED_SAVED, 'morvia-project-cover-changed']

/** The list of an account's works, refreshed by focus and by changes elsewhere. */
export function useWorksList({ ownerId, generation }: SessionScope) {
  // Runs once per mount. The generation has to match, too, so a list from an earlier session of
  // the same user isn't taken over.
  const [list] = useState(() =>
    shown?.ownerId === ownerId && shown.generation === generation ? shown.list : listOf({ ownerId, generation }),
  )
  const state = useStore(list.store)
  useEffect(() => {
    // When one commit replaces the page with a new one, React renders the new one before it cleans
    // up the old one, so the new page still finds the list. Leaving the page clears the variable,
    // and the next visit starts with a new list.
    shown = { ownerId, generation, list }
    const stop = list.start()
    // The listener has to be the same function when it is removed below, so it is passed directly
    // and not wrapped.
    for (const change of changes) window.addEventListener(change, list.refreshQuietly)
    return () => {
      shown = null
      stop()
      for (const change of changes) window.removeEventListener(change, list.refreshQuietly)
    }
  }, [ownerId, generation, list])
  return { list, state }
}

export type MyWorksPageProps = {
  /** The dialog to authorise a person in a work; lazily loaded. */
  Authorisation?: ComponentType<{ note: AuthorisationNote }>
}

/** "我的作品": all finished, running and failed works. */
export function MyWorksPage({ Authorisation }: MyWorksPageProps) {
  const { user, generation } = useSession()
  // Signed out, the page shows the invitation to create something. Below this line there is an
  // account.
  if (!user) return <NoWorks />
  // A new object in each render, so effects should depend on its fields, as `useWorksList` does,
  // and not on the object.
  const account = { ownerId: user.id, generation }
  return (
    <>
      <Works {...account} />
      {Authorisation && <AskedAuthorisation account={account} Authorisation={Authorisation} />}
    </>
  )
}

/** Shown once the project of the work is open, which has remounted the page. */
function AskedAuthorisation({ account, Authorisation }: Required<MyWorksPageProps> & { account: SessionScope }) {
  const { note } = useStore(authorisation)
  const projectId = useWorkspaceValue('active')?.id
  // Without a note the first comparison is already false. A note left from another account or an
  // earlier session is ignored.
  const isOurs = note?.ownerId === account.ownerId && note.generation === account.generation
  // The note waits until its project is the active one; until then nothing is shown.
  if (!isOurs || note.projectId !== projectId) return null
  return (
    <Suspense>
      <Authorisation note={note} />
    </Suspense>
  )
}

function Works(account: SessionScope) {
  const { list, state } = useWorksList(account)
  // `offset` counts works, not pages: the pager divides it by the page size and adds 1, so an
  // offset of two full pages is page 3. The number of pages is rounded up, since a last page may
  // be partly filled.
  const { works, total, offset, refreshes, loading, error } = state
  const { projects } = useCreationWorkspace()
  const { tasks } = useDownloadQueue()
  const { locked, retrying, edit, retry } = useWorkActions(account, list)
  // Gets the store's read function instead of the current state, so that the previewer, which is
  // created only once, sees the availability of the moment and not that of the first render.
  const [previewer] = useState(() => createWorkPreviewer({ availability: list.store.read, media: cloudApi.media }))
  const { preview } = useStore(previewer.store)
  // One state for both dialogs, so at most one is open. It keeps the work itself, so the dialog
  // still has it if a refresh takes the work off the page.
  const [asked, setAsked] = useState<{ about: 'download' | 'delete'; work: WorksItem } | null>(null)
  const grid = useRef<HTMLUListElement>(null)
  const turnTo = async (page: number) => {
    // Ignores clicks while a load is running, so page turns don't overlap.
    if (loading) return
    await list.turnTo(page)
    // Waits for the new page before scrolling. The parent is the whole section, so its heading and
    // filters come into view as well. The grid may be gone by now if no works are left, hence the
    // optional access.
    grid.current?.parentElement?.scrollIntoView()
  }
  const closeDialog = () => setAsked(null)
  // The focused button disappears with a deleted work: moves the focus to the list.
  useEffect(() => (asked ? () => catchFocus(grid.current) : undefined), [asked])

  // The section is hidden during a preview, not unmounted, so the text typed into the search box
  // and the other local state are still there afterwards.
  return (
    <>
      {preview && <WorkPreview preview={preview} previewer={previewer} />}
      <div className="works" hidden={preview !== null}>
        <PageHead
          title="我的作品"
          description={
            <>
              <b>温馨提示</b> 图片、视频作品都在这里，云端文件有保存期限，请及时下载。
            </>
          }
          actions={
            <div className="head-tools">
              <DownloadFolderSettings />
              <Tool label="刷新" busy={loading} onClick={list.refresh}>
                <RefreshCw className="icon" />
              </Tool>
            </div>
          }
        />
        <WorksFilters list={list} state={state} />
        {works.length === 0 ? (
          <InPlaceOfWorks state={state} onRetry={list.refresh} />
        ) : (
          <>
            {error && (
              <Failure
                title="作品列表未能更新"
                cause={error}
                action={
                  <Button variant="outline" size="sm" onClick={list.refresh}>
                    重试
                  </Button>
                }
              />
            )}
            <ul ref={grid} className="works-grid" tabIndex={-1} aria-label="作品" aria-busy={loading}>
              {works.map(work => {
                // Combines the work with its availability, the download tasks and the projects, so
                // a card changes when any of these do.
                const view = describeWork(work, state, tasks, projects)
                // Each card learns whether the running retry is its own: while job j1 is retried,
                // a card with `job_id` j1 gets "this" and the others get "other". Without a retry
                // all get null.
                return (
                  <WorkCard
                    key={work.id}
                    work={work}
                    view={view}
                    refreshes={refreshes}
                    locked={locked}
                    retrying={retrying === null ? null : retrying === work.job_id ? 'this' : 'other'}
                    onMade={list.refreshQuietly}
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
            <span className="quiet" role="status">
              共 {total} 个作品
            </span>
            <Pager page={offset / WORKS_PER_PAGE + 1} pages={Math.ceil(total / WORKS_PER_PAGE)} onPage={turnTo} />
          </footer>
        )}
      </div>
      {asked?.about === 'download' && <DownloadDialog work={asked.work} availability={state} onClose={closeDialog} />}
      {asked?.about === 'delete' && (
        <DeleteDialog account={account} list={list} work={asked.work} onClose={closeDialog} />
      )}
    </>
  )
}

/**
 * With a filter set, the button to start creating is left out, since the account may well have
 * works that the filter hides.
 */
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

/**
 * Stands in for the grid when there are no works to show. The order of the cases matters: a retry
 * after a failure shows the placeholders again, not the old error.
 */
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
  // Comes before the empty face, because an empty list after a failed load doesn't mean that the
  // account has no works.
  if (error) return <FailedFace title="暂时无法读取作品" text={error} onRetry={onRetry} />
  // The checkbox for files not yet downloaded needs no test of its own: it is offered with the
  // status "completed" only, which already counts as a filter.
  return <NoWorks filtered={keyword !== '' || status !== 'all'} />
}

/**
 * Built once at load, as the filters don't depend on the account or the list.
 */
const filters = WORKS_STATUS_FILTERS.map(([value, label]) => ({ value, label }))

/** Filters and search. */
export function WorksFilters({ list, state }: { list: WorksList; state: WorksListState }) {
  const { status, unsaved, keyword } = state
  // What is typed is kept apart from the keyword in force until the form is submitted. It starts
  // with that keyword, so after a remount with a reused list the box still shows what the works
  // are filtered by.
  const [text, setText] = useState(keyword)
  const search = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault()
    void list.search(text)
  }
  return (
    <div className="beside filters">
      <Segments label="生成状态筛选" value={status} options={filters} onChange={list.filter} />
      {status === 'completed' && <Checkbox label="仅看未下载" checked={unsaved} onChange={list.showUnsaved} />}
      <search className="push">
        <form onSubmit={search}>
          <Input
            type="search"
            aria-label="搜索作品名称"
            placeholder="搜索作品名称"
            maxLength={80}
            value={text}
            onChange={({ target }) => {
              setText(target.value)
              // Emptying the box ends the search at once, without a submit. If no keyword is in
              // force, deleting unsent text asks for nothing.
              if (!target.value && keyword) void list.search('')
            }}
          />
          <Tool type="submit" label="搜索作品">
            <Search className="icon" />
          </Tool>
        </form>
      </search>
    </div>
  )
}
