import { Ellipsis, Plus } from 'lucide-react'
import type { GrowthAccount } from '#common/articles/records.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, PageHead, Tool } from '#ui/kit/parts/index.ts'
import { manualLine } from '../page/accounts.ts'
import { act, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { AccountBadge } from '../pieces/account-badge.tsx'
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

const noDiagnosis = () => void toast.error('请先登录公众号并同步文章')

/** One official account with its figures and the articles recorded by hand. */
export function AccountView() {
  const page = useGrowthPage()
  const { bindAccount } = usePlatform()
  const busy = useGrowth(state => state.platformBusy)
  const account = useGrowth(({ growth }) => growth.accounts.find(({ accountId }) => accountId === page.place.account))
  const loading = useGrowth(state => state.loading)
  const recorded = account?.manualArticles ?? []
  return (
    <section className="growth-accounts">
      <PageHead
        title={account?.name || '公众号'}
        actions={
          <Button variant="outline" size="sm" busy={busy} onClick={bindAccount}>
            登录微信公众号
          </Button>
        }
      />
      <Figures
        rows={[
          ['文章总数', '—'],
          ['累计阅读', '—'],
          ['粉丝数', '—'],
        ]}
      />
      <div className="beside">
        <Button variant="outline" onClick={noDiagnosis}>
          快捷诊断
        </Button>
        <Button variant="outline" disabled={loading && !account} onClick={() => page.set({ dialog: 'manual' })}>
          手动录入文章
        </Button>
        <Button onClick={act(() => page.startNewArticle())}>AI 写作</Button>
      </div>
      {recorded.length > 0 && (
        <section className="sheet recorded">
          <h2>已录入文章</h2>
          <ul>
            {recorded.map(article => (
              <li key={article.id}>
                <b>{article.title}</b>
                <p className="small quiet">{manualLine(article)}</p>
              </li>
            ))}
          </ul>
        </section>
      )}
      <div className="reports">
        <section className="sheet">
          <h2>粉丝增长趋势</h2>
          <p className="quiet">暂无数据</p>
        </section>
        <section className="sheet">
          <h2>诊断报告</h2>
          <Button variant="outline" size="sm" onClick={noDiagnosis}>
            开始诊断
          </Button>
        </section>
      </div>
    </section>
  )
}

/** A row of figures, each with its label. */
export const Figures = ({ rows }: { rows: readonly (readonly [label: string, value: number | string])[] }) => (
  <dl className="sheet growth-figures">
    {rows.map(([label, value]) => (
      <div key={label}>
        <dt className="quiet">{label}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
)
