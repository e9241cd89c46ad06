/*
 * Loads the platform contracts and connected accounts with one query and switches between three
 * views: the list, connecting, and the cards of an account. View and pressed platform are kept
 * here, so they outlast the child views, and returning from one shows the platform that was
 * pressed before. The children get filtered parts of the query's data and report back through
 * callbacks; saving in the list triggers a refresh instead of changing data locally.
 */
import './accounts.css'
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { ChannelPlatform } from '#common/channels/accounts.ts'
import { consoleKey, useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { Button, FailedFace, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'
import { AccountList } from './account-list.tsx'
import { ChannelCardPage } from './cards/channel-card-page.tsx'
import { ConnectView } from './connecting/connect-view.tsx'

/**
 * The cards view holds an id rather than the account, so it shows the account as last loaded.
 */
type View = { show: 'list' } | { show: 'connect'; platform: ChannelPlatform } | { show: 'cards'; id: string }

/** The shop's accounts on other platforms: the list, connecting new ones, and the cards of Douyin accounts. */
export function ChannelAccountsPage({ initialPlatform }: { initialPlatform: string }) {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: consoleKey('channels'),
    queryFn: () => customerRequest('GET', '/channels'),
    retry: false,
  })
  const refresh = useConsoleRefresh()
  const [view, setView] = useState<View>({ show: 'list' })
  // Empty until the user presses a platform, which lets the fallbacks below apply.
  const [pressed, setPressed] = useState<string>('')

  // Failure is shown only if there is no data at all, so a failed refetch keeps the page. During a
  // retry the loading face replaces the error.
  if (!data) {
    return error && !isFetching ? (
      <FailedFace title="暂时无法读取平台账号" text={error.message} onRetry={() => void refetch()} />
    ) : (
      <LoadingFace label="正在加载平台账号…" />
    )
  }
  const { contracts, items } = data
  const back = () => setView({ show: 'list' })
  const connect = (platform: ChannelPlatform) => setView({ show: 'connect', platform })

  // If the account is no longer among the items, this is undefined and the list appears, even
  // though the view still says "cards".
  const carded = view.show === 'cards' && items.find(({ id }) => id === view.id)
  if (carded) return <ChannelCardPage account={carded} onBack={back} />

  // Platforms with at least one account, in the order of the contracts.
  const connected = contracts.filter(({ id }) => items.some(({ data }) => data.platform === id))
  // The pressed platform wins, then the one given to the page, then the first connected one. With
  // "" and "" and connected douyin and kuaishou, the result is "douyin"; with none connected it is
  // undefined and no account matches. A given platform is used even if it has no accounts.
  const shown = pressed || initialPlatform || connected[0]?.id
  return (
    <section className="channel-accounts" aria-label="新媒体平台">
      <PageHead
        title="新媒体平台"
        actions={
          view.show !== 'connect' && (
            <Button onClick={() => connect('douyin')}>
              <Plus className="icon" />
              新增授权
            </Button>
          )
        }
      >
        <span className="quiet">{`已接入 ${items.length} 个账号`}</span>
      </PageHead>
      {view.show === 'connect' ? (
        <ConnectView contracts={contracts} accounts={items} initialPlatform={view.platform} onBack={back} />
      ) : (
        <AccountList
          platforms={connected}
          shown={contracts.find(({ id }) => id === shown)}
          accounts={items.filter(({ data }) => data.platform === shown)}
          onShow={setPressed}
          onConnect={connect}
          onCards={({ id }) => setView({ show: 'cards', id })}
          onSaved={() => void refresh()}
        />
      )}
    </section>
  )
}
