/*
 * Collects what the writer needs before an article is begun, and tells the user what still stands
 * in the way. The sections write straight into the shared writer settings, and the footer reads
 * the same settings to judge readiness. Its button doesn't generate anything: it opens the length
 * dialog, where writing is started.
 */
import { type CSSProperties, memo } from 'react'
import { Button, NativeSelect, oneStop, StepFooter } from '#ui/kit/parts/index.ts'
import { CONTENT_CATEGORIES, recommendedStyle, WRITING_STYLES, writerReady } from '../page/brief.ts'
import { useArticle, useCurrentAccount, useGrowth, useGrowthPage, useWriterSettings } from '../page/context.ts'
import { isBusy, seeksTopics } from '../page/tasks.ts'
import { AccountBadge } from '../pieces/account-badge.tsx'
import { themeEntry } from '../themes/gallery/index.ts'
import { BriefTabs } from './brief-tabs.tsx'

/** The writing settings: account, category, style, theme and brief. */
export const WriterSettings = memo(() => {
  // The component takes no props, so memo spares it the renders of its parent; it updates through
  // the hooks it calls.
  const [{ category }, change] = useWriterSettings()
  const name = useCurrentAccount()?.name
  return (
    <aside className="writer-settings" aria-label="写作设置">
      <div className="scrolls">
        <div className="beside account">
          <AccountBadge name={name} />
          <div>
            <b className="cut" title={name}>
              {name || '文章草稿'}
            </b>
            <p className="small quiet">{category || '未分类'}</p>
          </div>
        </div>
        <NativeSelect
          aria-label="内容分类"
          value={category}
          onChange={({ target }) => change({ category: target.value })}
        >
          <option value="">点击选择内容分类…</option>
          {CONTENT_CATEGORIES.map(each => (
            <option key={each}>{each}</option>
          ))}
        </NativeSelect>
        <WritingStyle />
        <Theme />
        <BriefTabs />
      </div>
      <Start />
    </aside>
  )
})

function WritingStyle() {
  // Exactly one style is compared as pressed, and a click replaces it; clicking the pressed one
  // again doesn't clear it.
  const [{ style }, change] = useWriterSettings()
  return (
    <section>
      <h3>写作风格</h3>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a line that wraps */}
      <div ref={oneStop} className="chips" role="group" aria-label="写作风格">
        {WRITING_STYLES.map(each => (
          <button
            key={each}
            type="button"
            className="choice"
            aria-pressed={each === style}
            onClick={() => change({ style: each })}
          >
            {each}
            {each === recommendedStyle && <sup>推荐</sup>}
          </button>
        ))}
      </div>
    </section>
  )
}

function Theme() {
  const page = useGrowthPage()
  // Without an open article the lookup gets undefined, and its result is used unchecked below, so
  // it has to yield an entry in that case too.
  const theme = themeEntry(useArticle(article => article?.theme))
  // Shared by the preview link and the theme card, so both lead to the same dialog.
  const choose = () => page.set({ dialog: 'themes' })
  return (
    <section>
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
    </section>
  )
}

/**
 * Keyed by the brief tab. A tab without an entry falls back to the general hint in Start.
 */
const missing: Readonly<Record<string, string>> = {
  文章仿写: '请先粘贴参考文章链接或正文。',
  自定义: '请输入主题、角度、大纲或下方写作要求，即可开始。',
}

function Start() {
  const page = useGrowthPage()
  const [settings] = useWriterSettings()
  const busy = useGrowth(isBusy)
  const seeking = useGrowth(seeksTopics)
  const ready = writerReady(settings)
  // An article that already has text gets the outlined button, which makes starting over less
  // prominent.
  const has = useArticle(article => article !== null && article.blocks.length > 0)
  // Matters only while busy; the choice between the two texts is ignored otherwise.
  const running = seeking
    ? '正在选题，可切换页面后回来查看。'
    : '文章正在后台生成，可离开本页；稍后到“我的文章”查看进度和结果。'
  // Work in progress outranks a missing brief. For example, an idle page on the "自定义" tab that
  // isn't ready shows that tab's hint; once ready, the reason is undefined and no paragraph is
  // rendered.
  const reason = busy
    ? running
    : ready
      ? undefined
      : (missing[settings.tab] ?? '请先选择一个选题，或在下方输入写作要求。')
  return (
    <StepFooter
      reason={
        reason && (
          <p className="small" role="status">
            {reason}
          </p>
        )
      }
    >
      <Button
        variant={has ? 'outline' : 'default'}
        disabled={busy || !ready}
        onClick={() => page.set({ dialog: 'length' })}
      >
        {settings.tab === '文章仿写' ? '开始仿写' : '开始写作'}
      </Button>
    </StepFooter>
  )
}
