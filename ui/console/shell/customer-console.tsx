/*
 * Draws the customer service workbench: the page menu, the chosen page and the switch between
 * enterprises. `CustomerConsole` takes the state of access from `useConsole` and shows the
 * introduction, a loading or failure face, or `Workbench`. `Workbench` keeps the wanted page and
 * settings section in one state, limits it to the user's menus on each render, and lets the menus,
 * help targets and page callbacks change it. Changes from the menus and the enterprise switch pass
 * through `navigate` of the editor guard, whose provider `CustomerConsolePage` puts around
 * everything.
 */
import './shell.css'
import { ChevronsUpDown } from 'lucide-react'
import { type ReactNode, Suspense, useState } from 'react'
import type { ConsoleBootstrap, Workspace } from '#common/console/access.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { Chart } from '#ui/kit/charts/index.ts'
import {
  Button,
  FailedFace,
  intoView,
  LoadingFace,
  Popover,
  PopoverContent,
  PopoverTrigger,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import {
  allowedPlace,
  type ConsolePage,
  canOpenHelpTarget,
  type HelpTarget,
  pagesFor,
  type SettingsSection,
  sectionsFor,
} from '../places.ts'
import { EditorGuardProvider, useEditorGuard } from '../shared/editors/editor-guard.tsx'
import { useLeftTexts } from '../shared/editors/unsaved-texts.ts'
import { useWaitingNotices } from '../shared/requests/use-pending-request.ts'
import { UsageLinkContext } from '../shared/usage-link.ts'
import { consolePart } from './console-part.tsx'
import { ConsoleSettingsRouter, type OtherPages } from './pages.tsx'
import { useConsole, useWorkspaces } from './use-console.ts'

/**
 * The parts are made once, at module level. Made during a render, each would be a new component
 * type every time, and React would unmount the page and lose its state.
 */
const CustomerIntroPage = consolePart(async () => (await import('../intro/customer-intro-page.tsx')).CustomerIntroPage)
const ConsoleHome = consolePart(async () => (await import('../home/console-home.tsx')).ConsoleHome)
const ConversationInbox = consolePart(async () => (await import('../inbox/conversation-inbox.tsx')).ConversationInbox)
const CustomerCenter = consolePart(async () => (await import('../customers/customer-center.tsx')).CustomerCenter)
const ReportsPage = consolePart(async () => (await import('../reports/reports-page.tsx')).ReportsPage)
const CustomerUsagePage = consolePart(async () => (await import('../customer-usage-page.tsx')).CustomerUsagePage)
const HelpCenter = consolePart(async () => (await import('../help/help-center.tsx')).HelpCenter)

/** Preloads the first page and its charts, which are rendered as soon as the cloud has answered. */
export function fetchFirstPage(): void {
  ConsoleHome.fetch()
  Chart.fetch()
}

/** The route "AI客服". */
export const CustomerConsolePage = ({ others }: { others: OtherPages }) => (
  <EditorGuardProvider>
    <CustomerConsole others={others} />
  </EditorGuardProvider>
)

/** Checks access, and shows the workbench of the chosen enterprise. */
function CustomerConsole({ others }: { others: OtherPages }) {
  const { user } = useSession()
  // Empty without a user. The hook below must be called in either case, so the missing user is
  // handled only after it.
  const userId = user?.id ?? ''
  const { access, isOpen, bootstrap, failure, retry, leave, choose } = useConsole(userId)
  // After a failed access check the workbench is hidden, not unmounted: unsaved work is lost only if the cloud denies
  // access. Dialogs and menus are rendered outside it and stay: one may ask about that work.
  const isHeld = bootstrap !== undefined && !isOpen

  // This return leaves the workbench out of the tree, so signing out or falling back to
  // `intro_only` unmounts it together with its state.
  if (!userId || access === 'intro_only') {
    return (
      <Suspense fallback={<LoadingFace />}>
        <CustomerIntroPage />
      </Suspense>
    )
  }
  // The key joins user and enterprise: a change of either mounts a new `Workbench`, whose page,
  // task and platform start afresh. The loading face requires that there is no failure, so the two
  // never appear together.
  return (
    <>
      {bootstrap && (
        <div className="console-behind" inert={isHeld} hidden={isHeld}>
          <Workbench
            key={`${userId} ${bootstrap.workspace.id}`}
            userId={userId}
            bootstrap={bootstrap}
            others={others}
            leave={leave}
            onChoose={choose}
          />
        </div>
      )}
      {failure !== null && (
        <div className="console-failure">
          <FailedFace title="客服工作台暂时无法连接" text={failure} onRetry={retry} />
        </div>
      )}
      {(!bootstrap || isHeld) && failure === null && <LoadingFace label="正在验证账号与加载团队…" />}
    </>
  )
}

type WorkbenchProps = {
  userId: string
  bootstrap: ConsoleBootstrap
  others: OtherPages
  /** Set if the enterprise no longer exists: any change of page then leads to another enterprise. */
  leave: (() => void) | null
  onChoose(workspaceId: string): void
}

function Workbench({ userId, bootstrap, others, leave, onChoose }: WorkbenchProps) {
  const { navigate } = useEditorGuard()
  useWaitingNotices()
  useLeftTexts()
  // Without permissions the list is empty, which also withholds the usage link and the right to
  // connect channels.
  const menus = bootstrap.permissions?.menus ?? []
  // The place last asked for. `section` is kept while another page is open, so that the settings
  // can reopen where they were left.
  const [wanted, setPlace] = useState<{ page: ConsolePage; section: SettingsSection }>({
    page: 'home',
    section: 'automation',
  })
  // A task on its way from the staff page to the knowledge page. It outlives the change of page,
  // so other ways of navigating have to clear it.
  const [initialTask, setInitialTask] = useState<SmartTask | null>(null)
  // The platform that the home page asks the channels section to start with; empty for none.
  const [initialPlatform, setInitialPlatform] = useState('')
  // Reported by the settings content. While it is true, the list of sections is hidden.
  const [editorOpen, setEditorOpen] = useState(false)
  const place = allowedPlace(wanted, menus)
  // Setting state during the render makes React start over before anything is shown.
  // `allowedPlace` must accept its own result unchanged, or this would repeat without end.
  if (place.page !== wanted.page || place.section !== wanted.section) setPlace(place)

  // Keeps the section and doesn't ask the editor guard: a caller that needs the guard wraps this
  // in `navigate`.
  const go = (page: ConsolePage) => setPlace(current => ({ ...current, page }))
  const pages = pagesFor(menus)
  const sections = sectionsFor(menus)
  const canOpen = (target: HelpTarget) =>
    canOpenHelpTarget(
      target,
      pages.map(({ id }) => id),
      sections.map(({ id }) => id),
    )
  function openTarget(target: HelpTarget) {
    // The help center receives `canOpen` too, but the check here makes sure that a target outside
    // the user's menus changes nothing.
    if (!canOpen(target)) return
    navigate(() => {
      setInitialTask(null)
      setInitialPlatform('')
      setEditorOpen(false)
      // A target without a setting keeps the present section. All four updates are inside the
      // callback, so none of them happens unless `navigate` runs it.
      setPlace(({ section }) => ({
        page: target.page as ConsolePage,
        section: (target.setting as SettingsSection | undefined) ?? section,
      }))
    })
  }
  const openUsage = () => navigate(() => go('usage'))
  const choose = (id: string) =>
    navigate(() => {
      // The present enterprise may have been chosen again: its pages restart as well.
      setInitialTask(null)
      // If the present enterprise is chosen again, the key of `Workbench` stays the same and
      // nothing is mounted anew, so the page can't be left to a fresh start.
      go('home')
      onChoose(id)
    })
  const { comments: Comments, knowledge: Knowledge, staff: Staff } = others

  // Functions instead of elements: only the one for the current page is called. The `Record` type
  // makes a missing entry for a `ConsolePage` a type error.
  const contents: Record<ConsolePage, () => ReactNode> = {
    home: () => (
      <ConsoleHome
        channels={bootstrap.channels ?? []}
        canConnect={menus.includes('channels')}
        onChannels={(platform = '') => {
          // Updated together with the place, so the channels section already has the platform in
          // its first render. A call without a platform clears an earlier one.
          setInitialPlatform(platform)
          setPlace({ page: 'settings', section: 'channels' })
        }}
        onUsage={() => go('usage')}
        onHelp={() => navigate(() => go('help'))}
      />
    ),
    chat: () => <ConversationInbox />,
    customers: () => <CustomerCenter />,
    comments: () => <Comments menus={menus} />,
    knowledge: () => <Knowledge initialTask={initialTask} />,
    staff: () => (
      <Staff
        onEditPublic={task => {
          // Set in the same event as the page, so the knowledge page mounts with the task.
          setInitialTask(task)
          go('knowledge')
        }}
      />
    ),
    reports: () => <ReportsPage />,
    settings: () => (
      <div className="console-settings">
        {!editorOpen && (
          <nav className="sections scrolls" aria-label="设置">
            <h2>设置</h2>
            {sections.map(({ id, label }) => (
              <button
                key={id}
                ref={id === place.section ? intoView : undefined}
                type="button"
                className="row"
                aria-current={id === place.section || undefined}
                onClick={() =>
                  navigate(() => {
                    // Tested inside `navigate`, so the editor guard has its turn even if the
                    // enterprise is gone. `leave` then replaces the change of section.
                    if (leave) return leave()
                    setInitialPlatform('')
                    setPlace({ page: 'settings', section: id })
                  })
                }
              >
                {label}
              </button>
            ))}
          </nav>
        )}
        <div className="console-setting">
          <ConsoleSettingsRouter
            section={place.section}
            initialPlatform={initialPlatform}
            onEditorChange={setEditorOpen}
            others={others}
          />
        </div>
      </div>
    ),
    intro: () => <CustomerIntroPage />,
    help: () => <HelpCenter onBack={() => navigate(() => go('home'))} onOpen={openTarget} canOpen={canOpen} />,
    usage: () => <CustomerUsagePage back={() => go('home')} />,
  }

  // The sheet is keyed by page, so another page gets a new `Suspense` boundary and can show its
  // fallback at once, while a change of section keeps the sheet. The usage link depends on the
  // `reports` menu; null tells the pages below that there is none.
  return (
    <section className="console" aria-label="AI客服工作台">
      <aside className="console-pages">
        <h1>AI客服</h1>
        <nav className="scrolls" aria-label="客服主导航" data-onboarding="customer-workbench">
          {pages.map(({ id, label }) => (
            <button
              key={id}
              type="button"
              className="row"
              aria-current={id === place.page ? 'page' : undefined}
              onClick={() =>
                navigate(() => {
                  if (leave) return leave()
                  // Without this, a task handed over earlier would be passed to the knowledge page
                  // again when it is opened from the menu.
                  setInitialTask(null)
                  go(id)
                })
              }
            >
              {label}
            </button>
          ))}
        </nav>
        <WorkspaceSwitch userId={userId} current={bootstrap.workspace} onChoose={choose} />
      </aside>
      <UsageLinkContext value={menus.includes('reports') ? openUsage : null}>
        <div key={place.page} className="sheet console-page">
          <Suspense fallback={<LoadingFace label={place.page === 'help' ? '正在打开帮助中心…' : undefined} />}>
            {contents[place.page]()}
          </Suspense>
        </div>
      </UsageLinkContext>
    </section>
  )
}

type WorkspaceSwitchProps = { userId: string; current: Workspace; onChoose(id: string): void }

function WorkspaceSwitch({ userId, current, onChoose }: WorkspaceSwitchProps) {
  const [open, setOpen] = useState(false)
  // The error is shown only while there is no data: a list that was loaded before stays usable if
  // fetching it again fails.
  const { data, error, refetch } = useWorkspaces(userId, open)
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <button type="button" className="row" aria-label="切换企业" title={current.name}>
          <span className="cut">{current.name}</span>
          <ChevronsUpDown className="icon push" />
        </button>
      </PopoverTrigger>
      <PopoverContent side="top" align="start" className="stack workspaces" aria-label="选择要切换的企业">
        <b>选择要切换的企业</b>
        {!data && !error && <p className="quiet">正在加载企业…</p>}
        {!data && error && (
          <div className="stack" role="alert">
            <p>{error.message}</p>
            <Button variant="secondary" size="sm" onClick={() => void refetch()}>
              重试
            </Button>
          </div>
        )}
        {data?.items.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            className="row cut"
            aria-current={id === current.id || undefined}
            onClick={() => {
              // Closes the list first, whatever the editor guard then does with the change of
              // enterprise.
              setOpen(false)
              onChoose(id)
            }}
          >
            {name}
            {id === current.id && '（当前）'}
          </button>
        ))}
      </PopoverContent>
    </Popover>
  )
}
