import { Copy, Download, Eraser, FilePlus2, Heading, History, ImagePlus, type LucideIcon, Send } from 'lucide-react'
import { Spinner } from '#ui/kit/parts/index.ts'
import { act, useArticle, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'

type Action = { label: string; Icon: LucideIcon; run?(): void; busy?: boolean; disabled?: boolean }

/** What can be done with an article that has a text. */
export function ArticleActions() {
  const page = useGrowthPage()
  const { syncArticle } = usePlatform()
  const articleId = useArticle(article => article?.articleId ?? '')
  const has = useArticle(article => article !== null && article.blocks.length > 0)
  const busy = useGrowth(state => state.platformBusy)
  const synced = useGrowth(({ receipt }) => receipt?.articleId) === articleId
  const actions: Action[] = [
    { label: '同步到微信', Icon: Send, run: syncArticle, busy },
    ...(synced ? [{ label: '同步记录', Icon: History, run: () => page.set({ dialog: 'wechat-sync' }) }] : []),
    { label: '新建写作', Icon: FilePlus2, run: act(() => page.startNewArticle()) },
    { label: '复制全文', Icon: Copy, run: act(() => page.copyArticle(articleId)) },
    { label: '导出 Markdown', Icon: Download, run: act(() => page.exportArticle(articleId)) },
  ]
  const later: Action[] = [
    { label: '降AI换一版', Icon: Eraser },
    { label: '封面生成', Icon: ImagePlus },
    { label: '生成爆款标题', Icon: Heading },
  ]
  return (
    <aside className="article-actions" aria-label="文章操作">
      {has && (
        <>
          {actions.map(action => (
            <ActionButton key={action.label} {...action} />
          ))}
          <p className="small quiet">即将开放</p>
          {later.map(action => (
            <ActionButton key={action.label} {...action} disabled />
          ))}
        </>
      )}
    </aside>
  )
}

const ActionButton = ({ label, Icon, run, busy = false, disabled = false }: Action) => (
  <button
    type="button"
    className="row"
    aria-label={label}
    aria-busy={busy}
    title={label}
    disabled={disabled || busy}
    onClick={run}
  >
    {busy ? <Spinner /> : <Icon className="icon" />}
    <span>{label}</span>
  </button>
)
