/*
 * Shows the column of actions beside the open article. The secondary actions are described as data
 * and drawn by one loop, while syncing has its own button. Rewriting, titles and new covers go to
 * the generation, syncing and its record to the platform, and the rest to the page. No button
 * appears until the article has at least one block, and all of them are disabled while a
 * generation is busy.
 */
import { Copy, Download, Eraser, FilePlus2, Heading, History, ImagePlus, type LucideIcon, Send } from 'lucide-react'
import { memo } from 'react'
import type { ArticleCover } from '#common/articles/records.ts'
import { Button, Spinner } from '#ui/kit/parts/index.ts'
import { act, useArticle, useGeneration, useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { isBusy } from '../page/tasks.ts'

/**
 * `run` returns nothing, so asynchronous work is started with `void` or wrapped in `act`. The
 * label also serves as the list key and must be unique.
 */
type Action = { label: string; Icon: LucideIcon; run(): void; busy?: boolean }

const otherWords = '保留当前文章事实、论点与结构，调整生硬的AI表达，使语言自然具体。'
const eightTitles = '基于当前文章生成8类不同的公众号标题。'

/** Covers of an earlier format can't be shown or saved, so a new one is generated. */
const isCurrentCover = (cover: ArticleCover | undefined) =>
  cover?.textPolicy === 'none' && cover.rendition === 'native-wide-v3'

/** The actions for an article that has a text; the main one syncs it to the official account. */
export const ArticleActions = memo(() => {
  const page = useGrowthPage()
  const { start, makeCover } = useGeneration()
  const { syncArticle, showRecord } = usePlatform()
  const articleId = useArticle(article => article?.articleId ?? '')
  const has = useArticle(article => article !== null && article.blocks.length > 0)
  const hasCover = useArticle(article => isCurrentCover(article?.cover))
  const syncing = useGrowth(state => state.platformBusy)
  const writing = useGrowth(isBusy)
  const starting = useGrowth(state => state.starting)
  // Without a receipt this compares undefined with a string, which is false even when no article
  // is open and the id is ''. The receipt of another article doesn't count either.
  const synced = useGrowth(({ receipt }) => receipt?.articleId) === articleId
  // One button does two things: a cover in the current format opens the dialog, while a missing or
  // older one starts generating.
  const cover = () => (hasCover ? page.set({ dialog: 'cover' }) : void makeCover())
  const actions: Action[] = [
    {
      label: '降AI换一版',
      Icon: Eraser,
      // `starting` names the kind of generation being started, so the spinner appears on the
      // matching entry while `writing` disables the others.
      run: () => void start('deai', { instruction: otherWords }),
      busy: starting === 'deai',
    },
    ...(synced ? [{ label: '同步记录', Icon: History, run: () => void showRecord() }] : []),
    { label: '封面生成', Icon: ImagePlus, run: cover, busy: starting === 'cover' },
    { label: '新建写作', Icon: FilePlus2, run: act(() => page.startNewArticle()) },
    {
      label: '生成爆款标题',
      Icon: Heading,
      run: () => void start('title', { instruction: eightTitles }),
      busy: starting === 'title',
    },
    { label: '复制全文', Icon: Copy, run: act(() => page.copyArticle(articleId)) },
    { label: '导出 Markdown', Icon: Download, run: act(() => page.exportArticle(articleId)) },
  ]
  return (
    <aside className="article-actions" aria-label="文章操作">
      {has && (
        <Button size="sm" busy={syncing} disabled={writing} onClick={syncArticle}>
          <Send className="icon" />
          <span>同步到微信</span>
        </Button>
      )}
      {has &&
        actions.map(({ label, Icon, run, busy = false }) => (
          <button
            key={label}
            type="button"
            className="row"
            aria-label={label}
            aria-busy={busy}
            title={label}
            disabled={busy || writing}
            onClick={run}
          >
            {busy ? <Spinner /> : <Icon className="icon" />}
            <span>{label}</span>
          </button>
        ))}
    </aside>
  )
})
