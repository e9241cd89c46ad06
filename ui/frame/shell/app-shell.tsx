/*
 * Lays out the title bar, the sidebar and the work area, and decides what the work area shows
 * while projects are read, opened or left. `AppShell` gathers the busy flags, the tour and the
 * project change, and derives from them what is inert and which sign stands in for the screen. The
 * signs and the banner read the shared workspace themselves, so the frame passes them little. One
 * dialog at most is open, held in the frame's state and opened from the user menu.
 */
import './shell.css'
import { Link, useLocation, useRouter } from '@tanstack/react-router'
import { Clapperboard } from 'lucide-react'
import { type ReactNode, Suspense, useEffect, useRef, useState } from 'react'
import { posterPlaceAt } from '#common/posters/places.ts'
import { reopenRouteFor } from '#ui/creation/model/projects/routes.ts'
import { useCreationBusy, useShellBusy } from '#ui/creation/orders/creation-busy.ts'
import { useProjectChange } from '#ui/creation/switching/project-change.ts'
import { NewProjectBar } from '#ui/creation/switching/unfinished-projects.tsx'
import {
  useCreationWorkspace,
  useWorkspaceStore,
  useWorkspaceValue,
} from '#ui/creation/workspace/creation-workspace.tsx'
import { useHeartfeltOutputSync } from '#ui/creation/workspace/heartfelt-output.ts'
import { useOnboardingTour } from '#ui/helper/tour/onboarding-tour.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  catchFocus,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  FailedFace,
  Failure,
  LoadingFace,
  NativeTitleBar,
  ProductLogo,
  TooltipProvider,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { CustomerServiceDialog } from '#ui/kit/support/index.ts'
import { NavLink } from './nav-link.tsx'
import {
  businessShellPaths,
  entryHasMode,
  isGrowth,
  navigationState,
  prefersRail,
  videoModeEntries,
} from './navigation.ts'
import {
  useConsoleBeforehand,
  useHeadingFocus,
  useHelperRequests,
  useInitializing,
  useNarrowWindow,
  useShellTelemetry,
} from './shell-effects.ts'
import { SideNavigation } from './side-navigation.tsx'
import { UserMenu } from './user-menu.tsx'

/** The frame around every screen: title bar, sidebar and work area. */
export function AppShell({ children }: { children: ReactNode }) {
  const { user } = useSession()
  const mode = useWorkspaceValue('mode')
  const loading = useWorkspaceValue('loading')
  const creationBusy = useCreationBusy()
  const shellBusy = useShellBusy()
  const path = useLocation({ select: ({ pathname }) => pathname })
  const projectChange = useProjectChange(path)
  const [dialog, setDialog] = useState<'settings' | 'contact' | null>(null)
  const menuButton = useRef<HTMLButtonElement>(null)
  // The dialogs open from the user menu, so its button is handed to `catchFocus` once they close.
  const closeDialog = () => {
    setDialog(null)
    catchFocus(menuButton.current)
  }
  const tour = useOnboardingTour({ busy: shellBusy, loading, initializing: useInitializing() })
  const work = useRef<HTMLElement>(null)
  // While a project is being left, the old screen stays mounted but inert, with `OpeningSign`
  // placed outside the inert area so that it can still be used. `useHeadingFocus` gets the same
  // flag, since a heading in an inert area can't take the focus.
  const isHeld = creationBusy || tour.active || projectChange === 'leaving'
  useHeadingFocus(work, isHeld)
  useHeartfeltOutputSync()
  useShellTelemetry(user?.id, path)
  useConsoleBeforehand()
  // Only clears the dialog; unlike `closeDialog` it doesn't call `catchFocus`.
  useHelperRequests(shellBusy, () => setDialog(null))
  useEffect(() => {
    // Other modes leave the remembered product mode as it was.
    if (mode === 'product_oral' || mode === 'product_showcase') navigationState.rememberedProductMode = mode
  }, [mode])

  const hasToggle = prefersRail(path, useNarrowWindow())
  // Holds the path on which the user opened the sidebar, not a plain flag, so that the choice
  // counts for one screen.
  const [expandedOn, setExpandedOn] = useState<string | null>(null)
  // Opened on `/a`, then moved to `/b`: the value is cleared during render, so returning to `/a`
  // starts with the rail again. The condition is false in the next pass, which keeps this from
  // looping.
  if (expandedOn !== null && expandedOn !== path) setExpandedOn(null)
  const rail = hasToggle && expandedOn !== path

  return (
    <TooltipProvider delayDuration={200} skipDelayDuration={100}>
      <div className={rail ? 'frame rail' : 'frame'}>
        <NativeTitleBar>
          <Link to="/" className="home-link" disabled={shellBusy} aria-label="Morvia AI 工作台">
            <ProductLogo size={28} />
            {!rail && <b>Morvia AI</b>}
          </Link>
        </NativeTitleBar>

        <aside className="side" data-onboarding-background inert={tour.active}>
          <SideNavigation
            path={path}
            rail={rail}
            hasToggle={hasToggle}
            onExpand={expanded => setExpandedOn(expanded ? path : null)}
            shellBusy={shellBusy}
          />
          <div inert={creationBusy}>
            <MyWorksNavLink collapsed={rail} />
            <UserMenu
              path={path}
              collapsed={rail}
              shellBusy={shellBusy}
              loading={loading}
              button={menuButton}
              onOpenTour={tour.open}
              onOpenContact={() => setDialog('contact')}
              onOpenSettings={() => setDialog('settings')}
            />
          </div>
        </aside>
        <p className="only-spoken" role="status">
          {creationBusy && '正在处理当前任务，请稍候。处理完成后可继续操作。'}
        </p>

        <main ref={work} className="work" aria-label="工作区" data-onboarding-background inert={isHeld}>
          <SyncBanner path={path} isWhole={projectChange === 'unread'} />
          <NewProjectBar />
          {projectChange === 'awaited' && <AwaitedSign />}
          {(projectChange === null || projectChange === 'leaving') && children}
        </main>
        {projectChange === 'leaving' && <OpeningSign />}

        {tour.editing && (
          <Button variant="outline" className="continue-tour" disabled={shellBusy} onClick={tour.continue}>
            继续引导
          </Button>
        )}
        {dialog === 'settings' && <SettingsDialog onClose={closeDialog} shellBusy={shellBusy} />}
        {dialog === 'contact' && (
          <Suspense>
            <CustomerServiceDialog open onOpenChange={closeDialog} authenticated={user !== null} />
          </Suspense>
        )}
      </div>
    </TooltipProvider>
  )
}

/** Covers the work area while another project is being opened. On a dead line the user can stay in the present one. */
function OpeningSign() {
  const mode = useWorkspaceValue('opening')?.mode
  const loading = useWorkspaceValue('loading')
  const { giveUpOpening } = useWorkspaceStore().operations
  // `entryHasMode` and not a plain comparison, because one entry can lead to several modes.
  // Without a known mode the label falls back to a general word.
  const entry = videoModeEntries.find(each => mode && entryHasMode(each.mode, mode))
  // Cancelling is offered only while the workspace is loading.
  return <LoadingFace label={`正在打开${entry?.label ?? '项目'}…`} onCancel={loading ? giveUpOpening : undefined} />
}

/** Stands in for a step whose project is being opened. On a dead line the user can go back to the project that is open. */
function AwaitedSign() {
  const { store, operations } = useWorkspaceStore()
  // Without an open project there is nothing to go back to, so the sign then gets no cancel
  // handler.
  const hasOther = usePicked(store, ({ loading, active }) => loading && active !== null)
  // Replaces the history entry, so that the Back button doesn't lead to the abandoned step again.
  async function goBack() {
    // Read at the click, since the open project may have changed since the last render. Without
    // one, or without a route for it, the opening is just given up.
    const { active } = store.read()
    const to = active && reopenRouteFor(active.id, [active])
    // First, because the step would be shown with a project that isn't its own.
    if (to) await navigate({ to, replace: true })
    operations.giveUpOpening()
  }
  return <LoadingFace label="正在打开项目…" onCancel={hasOther ? () => void goBack() : undefined} />
}

const label = '我的作品'

/**
 * When collapsed the native title is left out, because `NavLink` then shows its own tooltip with
 * the same label.
 */
export function MyWorksNavLink({ collapsed }: { collapsed: boolean }) {
  const current = useLocation({ select: ({ pathname }) => pathname === '/my-videos' })
  return (
    <NavLink
      to="/my-videos"
      label={label}
      title={collapsed ? undefined : label}
      icon={<Clapperboard className="icon" />}
      collapsed={collapsed}
      current={current && 'page'}
    />
  )
}

const sayFailed = (error: unknown) => toastFailure(error, '读取失败，请重试')

/**
 * Reports above the screen that the creation projects couldn't be read or stored; replaces the screen if it needs one
 * of them.
 */
function SyncBanner({ path, isWhole }: { path: string; isWhole: boolean }) {
  const { syncError, error, reload } = useCreationWorkspace()
  // Reloading remounts the screen, which would then never receive the text that it is waiting for.
  const shellBusy = useShellBusy()
  const [reading, setReading] = useState(false)
  async function readAgain() {
    setReading(true)
    // The failure becomes a toast here, so the await doesn't throw and the button stops being busy
    // either way.
    await reload().catch(sayFailed)
    setReading(false)
  }
  // Comes before the paths that hide the banner, as a screen that can't do without the projects
  // has nothing else to show.
  if (isWhole)
    return <FailedFace title="项目未能读取" text={error} retryLabel="重新读取" onRetry={() => void readAgain()} />
  // A failed save wins over a failed read; the title below makes the same choice.
  const text = syncError || error
  if (!text || businessShellPaths.includes(path) || isGrowth(path) || posterPlaceAt(path)) return null
  return (
    <Failure
      className="sync-banner"
      title={syncError ? '项目未能保存' : '项目未能读取'}
      cause={text}
      action={
        <Button variant="link" busy={reading} disabled={shellBusy} onClick={readAgain}>
          重新读取
        </Button>
      }
    />
  )
}

/**
 * Mounted only while open, so `open` is fixed and each change that the dialog reports means
 * closing.
 */
export function SettingsDialog({ onClose, shellBusy }: { onClose(): void; shellBusy: boolean }) {
  const router = useRouter()
  function openContext() {
    // The dialog belongs to the frame, which outlives the navigation, so it has to be closed
    // explicitly.
    onClose()
    void router.navigate({ to: '/my-context', search: {} })
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>设置</DialogTitle>
        </DialogHeader>
        <section className="beside">
          <div>
            <h3>我的资料</h3>
            <DialogDescription>统一管理行业、IP 资料与我的记忆。</DialogDescription>
          </div>
          <Button variant="outline" size="sm" className="push" disabled={shellBusy} onClick={openContext}>
            打开我的资料
          </Button>
        </section>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">关闭</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
