/*
 * Builds the state objects of the article page once per mount, shares them through a context and
 * shows the view that the route names. Three components without props stand around the view: one
 * polls for progress, one shows a load error with a retry, and one renders the dialog named in the
 * shared state. They take no data from each other, so opening a dialog or starting a poll comes
 * down to a change of that state.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { pause } from '#common/waiting.ts'
import { Button, Failure } from '#ui/kit/parts/index.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { AccountSettingsDialog, BindDialog, DetachDialog } from './accounts/account-dialogs.tsx'
import { AccountsView, AccountView } from './accounts/accounts-view.tsx'
import { ManualDialog } from './accounts/manual-dialog.tsx'
import { SyncDialog, TargetDialog } from './accounts/sync-dialogs.tsx'
import { ArticleList, DeleteDialog, PreviewDialog } from './article-list.tsx'
import { CoverDialog } from './choices/cover-dialog.tsx'
import { TitlesDialog } from './choices/titles-dialog.tsx'
import { DeaiView } from './deai/deai-view.tsx'
import { isMoving } from './page/accounts.ts'
import { GrowthContext, useArticle, useGeneration, useGrowth, useGrowthPage, usePlatform } from './page/context.ts'
import { createGeneration } from './page/generation.ts'
import { createGrowthPage } from './page/page.ts'
import { createPlatform } from './page/platform.ts'
import type { GrowthDialog, GrowthPlace } from './page/state.ts'
import { isActiveTask } from './page/tasks.ts'
import { ThemeConfirmDialog, ThemePreviewDialog, ThemesDialog } from './themes/dialogs.tsx'
import { Workbench } from './workbench.tsx'
import { LengthDialog } from './write/length.tsx'
import { WriteView } from './write/write-view.tsx'

export type { GrowthPlace } from './page/state.ts'

/** The views by route parameter; any other value shows the workbench. */
const views = new Map([
  ['accounts', AccountsView],
  ['account', AccountView],
  ['articles', ArticleList],
  ['write', WriteView],
  ['deai', DeaiView],
])

/** "公号获客": articles for official accounts. The route remounts it for each user, view and article. */
export function WechatGrowthPage(place: GrowthPlace) {
  // The initializer runs on mount and not on later renders, so new props don't reach these
  // objects; the route's key has to force a remount. The order matters: the generation needs the
  // page, and the platform needs both the page and the generation's `makeCover`.
  const [held] = useState(() => {
    const page = createGrowthPage(place)
    const generation = createGeneration(page)
    return { page, platform: createPlatform(page, generation.makeCover), generation }
  })
  const { page, platform } = held
  useEffect(() => page.show(), [page])
  // `leave` itself is the cleanup, so nothing happens on mount and it runs on unmount. It is
  // called detached from `platform` and must not rely on `this`.
  useEffect(() => platform.leave, [platform])
  useEffect(() => {
    // A failed resume is dropped here and doesn't keep the view from showing.
    if (['write', 'accounts', 'account'].includes(place.view)) void platform.resume().catch(() => {})
  }, [place.view, platform])
  const View = views.get(place.view) ?? Workbench
  return (
    <GrowthContext value={held}>
      <Polls />
      <ErrorBanner />
      <View />
      <GrowthDialogs />
    </GrowthContext>
  )
}

/** Polls running generations, the binding that waits for its scan, and the sync. */
function Polls() {
  const page = useGrowthPage()
  const { askBinding, askSync } = usePlatform()
  const generation = useGeneration()
  const generates = useGrowth(({ growth }) => growth.tasks.some(isActiveTask))
  const running = useGrowth(({ task }) => isActiveTask(task) && task?.key)
  const authorization = useGrowth(state => state.authorization)
  const receipt = useGrowth(state => state.receipt)
  // The id is the constant 'state', so this poll runs on while tasks come and go, and ends when
  // none is active. The first refresh comes after 2.5 seconds.
  usePoll({ of: generates && 'state', everyMs: 2500, later: true, ask: page.refresh })
  // Here the id is the key of the open task, so switching to another active task restarts the
  // poll, and it asks at once.
  usePoll({ of: running, everyMs: 750, ask: generation.ask })
  usePoll({
    of: authorization?.status === 'pending' && authorization.id,
    everyMs: 2000,
    ask: async isStill => authorization && askBinding(authorization, isStill),
  })
  // Once the receipt is no longer moving, the id turns false and the polling stops by itself.
  usePoll({
    of: receipt && isMoving(receipt) && receipt.id,
    everyMs: 2000,
    ask: async isStill => receipt && askSync(receipt, isStill),
  })
  return null
}

function ErrorBanner() {
  const { retry } = useGrowthPage()
  const error = useGrowth(state => state.error)
  // The same error means different things: with an article open, its progress is out of date;
  // without one, the article was never read.
  const isOpen = useArticle(article => article !== null)
  if (!error) return null
  return (
    <Failure
      title={isOpen ? '最新进度没有读出来' : '文章没有读出来'}
      cause={error}
      action={
        <Button variant="outline" size="sm" onClick={() => void retry()}>
          重试
        </Button>
      }
    />
  )
}

/**
 * The `Record` type demands an entry for each `GrowthDialog`, so a new dialog name without a
 * component fails type checking.
 */
const dialogs: Record<GrowthDialog, () => ReactNode> = {
  'wechat-auth': BindDialog,
  'wechat-target': TargetDialog,
  'wechat-sync': SyncDialog,
  'wechat-detach': DetachDialog,
  'account-settings': AccountSettingsDialog,
  manual: ManualDialog,
  preview: PreviewDialog,
  delete: DeleteDialog,
  themes: ThemesDialog,
  'theme-preview': ThemePreviewDialog,
  'theme-confirm': ThemeConfirmDialog,
  length: LengthDialog,
  titles: TitlesDialog,
  cover: CoverDialog,
}

/** The one dialog that is open. */
function GrowthDialogs() {
  const dialog = useGrowth(state => state.dialog)
  const Open = dialog && dialogs[dialog]
  return Open ? <Open /> : null
}

type Poll = {
  /** The id of what is polled; polling stops while it is empty and restarts when it changes. */
  of: string | null | undefined | false
  everyMs: number
  /** Waits one interval before the first call. */
  later?: boolean
  /** `isStill` says after a wait whether the answer is still wanted. */
  ask(isStill: () => boolean): Promise<unknown>
}

/** Polls with one call at a time. A failed call is repeated at the next interval. */
function usePoll({ of, everyMs, later = false, ask }: Poll): void {
  // `ask` is left out of the effect's dependencies because callers pass a new function on each
  // render, which would restart the poll every time. The loop reads the latest one on each turn
  // instead.
  const latest = useLatest(ask)
  useEffect(() => {
    if (!of) return
    const stop = new AbortController()
    const { signal } = stop
    async function follow() {
      if (later) await pause(everyMs, signal)
      while (!signal.aborted) {
        // The wait starts after the answer, so calls never overlap: with 750 ms and an answer that
        // takes 300 ms, calls start 1050 ms apart. `ask` must fail by rejecting; an exception
        // thrown before it returns a promise would end the loop.
        await latest.current(() => !signal.aborted).catch(() => {})
        await pause(everyMs, signal)
      }
    }
    follow().catch(() => {})
    // Aborting ends the loop and turns `isStill` false for a call still under way. The call itself
    // isn't cancelled, so `ask` has to check before it uses a late answer.
    return () => stop.abort()
  }, [of, everyMs, later])
}
