import { Link, useLocation } from '@tanstack/react-router'
import { type ReactNode, Suspense, useEffect, useRef, useState } from 'react'
import { useCreationBusy, useShellBusy } from '#ui/creation/orders/creation-busy.ts'
import { NewProjectBar } from '#ui/creation/switching/new-project-bar.tsx'
import { useProjectChange } from '#ui/creation/switching/project-change.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { useHeartfeltOutputSync } from '#ui/creation/workspace/heartfelt-output.ts'
import { useOnboardingTour } from '#ui/helper/tour/onboarding-tour.ts'
import { Button, catchFocus, LoadingFace, NativeTitleBar, ProductLogo, TooltipProvider } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { CustomerServiceDialog } from '#ui/kit/support/index.ts'
import { useHeadingFocus } from './heading-focus.ts'
import { MyWorksNavLink } from './my-works-nav-link.tsx'
import { prefersRail } from './navigation-rules.ts'
import { navigationState } from './navigation-state.ts'
import { SettingsDialog } from './settings-dialog.tsx'
import {
  useConsoleBeforehand,
  useHelperRequests,
  useInitializing,
  useNarrowWindow,
  useShellTelemetry,
} from './shell-effects.ts'
import { SideNavigation } from './side-navigation.tsx'
import { SyncBanner } from './sync-banner.tsx'
import { UserMenu } from './user-menu.tsx'
import './shell.css'

/** The frame around every screen: title bar, sidebar and the area in which the screen works. */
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
  const closeDialog = () => {
    setDialog(null)
    catchFocus(menuButton.current)
  }
  const tour = useOnboardingTour({ busy: shellBusy, loading, initializing: useInitializing() })
  const work = useRef<HTMLElement>(null)
  const isHeld = creationBusy || tour.active || projectChange === 'leaving'
  useHeadingFocus(work, isHeld)
  useHeartfeltOutputSync()
  useShellTelemetry(user?.id, path)
  useConsoleBeforehand()
  useHelperRequests(shellBusy, () => setDialog(null))
  useEffect(() => {
    if (mode === 'product_oral' || mode === 'product_showcase') navigationState.rememberedProductMode = mode
  }, [mode])

  const hasToggle = prefersRail(path, useNarrowWindow())
  const [expandedOn, setExpandedOn] = useState<string | null>(null)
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
          {projectChange === 'awaited' && <LoadingFace label="正在打开项目…" />}
          {(projectChange === null || projectChange === 'leaving') && children}
        </main>

        {tour.editing && (
          <Button className="continue-tour" disabled={shellBusy} onClick={tour.continue}>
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
