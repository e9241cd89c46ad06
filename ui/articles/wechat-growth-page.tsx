import { useEffect, useState } from 'react'
import { Button, Failure } from '#ui/kit/parts/index.ts'
import { AccountView } from './accounts/account-view.tsx'
import { AccountsView } from './accounts/accounts-view.tsx'
import { createPlatform } from './accounts/platform.ts'
import { isMoving } from './accounts/rules.ts'
import { DeaiView } from './deai/deai-view.tsx'
import { ArticleList } from './list/article-list.tsx'
import { isActiveTask } from './list/task-status.ts'
import { GrowthContext, useArticle, useGeneration, useGrowth, useGrowthPage, usePlatform } from './page/context.ts'
import { GrowthDialogs } from './page/dialogs.tsx'
import { createGrowthPage } from './page/page.ts'
import type { GrowthPlace } from './page/state.ts'
import { usePoll } from './page/use-poll.ts'
import { createGeneration } from './tasks/generation.ts'
import { Workbench } from './workbench/workbench.tsx'
import { WriteView } from './write/write-view.tsx'

export type { GrowthPlace } from './page/state.ts'

/** Any other address shows the workbench. */
const views = new Map([
  ['accounts', AccountsView],
  ['account', AccountView],
  ['articles', ArticleList],
  ['write', WriteView],
  ['deai', DeaiView],
])

/** "公号获客": articles for official accounts. Its route mounts it anew for every user, view and article. */
export function WechatGrowthPage(place: GrowthPlace) {
  const [held] = useState(() => {
    const page = createGrowthPage(place)
    const generation = createGeneration(page)
    return { page, platform: createPlatform(page, generation.makeCover), generation }
  })
  const { page, platform } = held
  useEffect(() => page.show(), [page])
  useEffect(() => {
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

/** What goes on elsewhere: generations, a binding that waits for its scan, a sync. */
function Polls() {
  const page = useGrowthPage()
  const { askBinding, askSync } = usePlatform()
  const generation = useGeneration()
  const generates = useGrowth(({ growth }) => growth.tasks.some(isActiveTask))
  const running = useGrowth(({ task }) => isActiveTask(task) && task?.key)
  const authorization = useGrowth(state => state.authorization)
  const receipt = useGrowth(state => state.receipt)
  usePoll({ of: generates && 'state', everyMs: 2500, later: true, ask: page.refresh })
  usePoll({ of: running, everyMs: 750, ask: generation.ask })
  usePoll({
    of: authorization?.status === 'pending' && authorization.id,
    everyMs: 2000,
    ask: async isStill => authorization && askBinding(authorization, isStill),
  })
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
