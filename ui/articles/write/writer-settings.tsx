import type { CSSProperties } from 'react'
import { Button } from '#ui/kit/parts/index.ts'
import { useArticle, useCurrentAccount, useGrowthPage } from '../page/context.ts'
import { AccountBadge } from '../pieces/account-badge.tsx'
import { themeEntry } from '../themes/gallery/index.ts'

/** What shapes the article: whose it is, and how it will look. */
export function WriterSettings() {
  const page = useGrowthPage()
  const category = useArticle(article => article?.writing?.category)
  const themeId = useArticle(article => article?.theme)
  const name = useCurrentAccount()?.name
  const theme = themeEntry(themeId)
  const choose = () => page.set({ dialog: 'themes' })
  return (
    <aside className="writer-settings" aria-label="写作设置">
      <div className="beside account">
        <AccountBadge name={name} />
        <div>
          <b className="cut" title={name}>
            {name || '文章草稿'}
          </b>
          <p className="small quiet">{category || '未分类'}</p>
        </div>
      </div>
      <div className="beside">
        <h3>排版主题</h3>
        <Button variant="link" className="push" onClick={choose}>
          ◉ 预览
        </Button>
      </div>
      <button type="button" className="theme" style={{ '--theme': theme.color } as CSSProperties} onClick={choose}>
        <span className="beside">
          <b>
            {theme.mark}　{theme.name}
          </b>
          <span className="small quiet push">更多排版⌄</span>
        </span>
        <span className="small quiet">{theme.description}</span>
      </button>
    </aside>
  )
}
