import { Ellipsis, Plus } from 'lucide-react'
import type { GrowthAccount } from '#common/articles/records.ts'
import { Button, PageHead, Tool } from '#ui/kit/parts/index.ts'
import { act, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { AccountBadge } from '../pieces/account-badge.tsx'
import { Figures } from './figures.tsx'
import './accounts.css'

/** "公众号管理": the user's official accounts. */
export function AccountsView() {
  const { bindAccount } = usePlatform()
  const { accounts, articles } = useGrowth(({ growth }) => growth)
  const busy = useGrowth(state => state.platformBusy)
  return (
    <section className="growth-accounts">
      <PageHead
        title="我的公众号"
        actions={
          <Button busy={busy} onClick={bindAccount}>
            绑定公众号
          </Button>
        }
      />
      <Figures
        rows={[
          ['公众号', accounts.length],
          ['文章', articles.length],
          ['累计阅读', '—'],
        ]}
      />
      <h2>已绑定的公众号</h2>
      <ul className="cards">
        {accounts.map(account => (
          <AccountCard key={account.accountId} account={account} />
        ))}
        <li>
          <button type="button" className="add" disabled={busy} onClick={bindAccount}>
            <Plus className="icon" />
            绑定公众号
          </button>
        </li>
      </ul>
    </section>
  )
}

function AccountCard({ account }: { account: GrowthAccount }) {
  const page = useGrowthPage()
  const { accountId, name = '', officialState } = account
  const isAuthorised = officialState === 'authorized'
  const look = act(() => page.openView('account', undefined, accountId))
  return (
    <li className="sheet account-card">
      <AccountBadge name={name} />
      <div className="name">
        <h3 className="cut" title={name}>
          {name}
        </h3>
        <span className={isAuthorised ? 'badge done' : 'badge'}>{isAuthorised ? '已授权' : '未连接'}</span>
      </div>
      <Tool label="更多" onClick={() => page.set({ accountId, dialog: 'account-settings' })}>
        <Ellipsis className="icon" />
      </Tool>
      <div className="tools">
        <Button variant="secondary" size="sm" onClick={act(() => page.startNewArticle(accountId))}>
          立即写作
        </Button>
        <Button variant="outline" size="sm" onClick={look}>
          查看数据
        </Button>
        <Button variant="outline" size="sm" onClick={look}>
          进入诊断
        </Button>
      </div>
    </li>
  )
}
