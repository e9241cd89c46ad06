import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, PageHead } from '#ui/kit/parts/index.ts'
import { act, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { Figures } from './figures.tsx'
import { manualLine } from './rules.ts'
import './accounts.css'

const noDiagnosis = () => void toast.error('请先登录公众号并同步文章')

/** One official account: what is known of it. */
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
