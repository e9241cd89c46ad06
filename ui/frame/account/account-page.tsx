/*
 * Reads the relay state, the profile and the storage use of the signed-in user through React Query
 * and shows them in three sections. `source` gives the three queries the same kind of key and the
 * same options; connectionOf, profileLine and storageLines turn their results into the texts to
 * show. The connection is polled, while the button reads the other two again. Without a user the
 * queries stay disabled and an empty face is shown.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, EmptyFace, Failure, PageHead } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { connectionOf, profileLine, profileOf, storageLines } from './lines.ts'
import './account.css'

/**
 * In milliseconds: the connection is asked for again every 20 seconds.
 */
const CONNECTION_MS = 20_000

/**
 * The answer is passed on unchecked; profileOf tests its shape and its owner.
 */
const referralApi = { summary: () => callCloud('GET', '/v1/me/referrals/summary') }

/** "账号信息": whether the phone can reach this computer, who is signed in, and how much cloud space is left. */
export function AccountPage() {
  const { user, generation } = useSession()
  const userId = user?.id ?? ''
  // User and generation belong to the key, so another account or session generation starts a cache
  // entry of its own and never shows the previous one's data. `retry: false` makes a failure
  // visible at once.
  const source = <T,>(name: string, read: () => Promise<T>) => ({
    queryKey: ['account', name, userId, generation],
    queryFn: read,
    enabled: user !== null,
    retry: false,
    // React Query would otherwise wait for the browser's idea of being online; the main process knows better.
    networkMode: 'always' as const,
  })
  const connection = useQuery({
    ...source('connection', () => getDesktopBridge().getDesktopRelayState()),
    refetchInterval: CONNECTION_MS,
  })
  // profileOf throws when the answer names another user, so a mismatch ends as an error of this
  // query, like a failed request.
  const profile = useQuery(source('profile', async () => profileOf(await referralApi.summary(), userId)))
  const storage = useQuery(source('storage', cloudApi.storageUsage))
  // `isFetching` is also true while data that is already shown is being read again, so the button
  // reacts to a refresh too.
  const busy = profile.isFetching || storage.isFetching
  // `refetch` ignores `enabled`, which is why the button has to be disabled without a user.
  const refresh = () => {
    void profile.refetch()
    void storage.refetch()
  }

  // An error outweighs data from an earlier poll: after "online", a failed poll reads as
  // unavailable.
  const { text: connected, look } = connectionOf(connection)
  // `warning` and `now` exclude each other; `happened` can stand beside either.
  const { happened, warning, now } = storageLines(storage)
  return (
    <div className="account-page">
      <PageHead
        title="账号信息"
        actions={
          <Button variant="outline" size="sm" disabled={!user} busy={busy} onClick={refresh}>
            <RefreshCw className="icon" />
            刷新信息
          </Button>
        }
      />
      {user ? (
        <div className="sheet">
          <section>
            <h2>手机连接</h2>
            <p role="status" className={look}>
              {connected}
            </p>
            <p className="quiet">
              在 Android App
              登录同一手机号即可自动连接。每个账号可同时登录一台电脑和一部手机；登录另一台同类设备后，原设备会退出。
            </p>
          </section>
          <section>
            <h2>基本信息</h2>
            <dl>
              <dt>账号名称</dt>
              <dd>{profileLine(profile, 'name')}</dd>
              <dt>手机号</dt>
              <dd>{user.phone_masked}</dd>
              <dt>推荐身份</dt>
              <dd>{profileLine(profile, 'role')}</dd>
            </dl>
            {profile.isError && <Failure title="账号资料读取失败，请刷新重试。" />}
          </section>
          <section>
            <h2>消息通知</h2>
            {happened && <p role="status">{happened}</p>}
            {warning && <Failure title={warning.title} cause={warning.text} />}
            {now && <p role="status">{now}</p>}
          </section>
        </div>
      ) : (
        <EmptyFace title="请在桌面客户端登录后查看账号信息。" />
      )}
    </div>
  )
}
