/*
 * Edits the text published with a video on each platform, and sums it up before publishing.
 * `Content` shows the draft of the chosen platform, `DraftFields` reports each edit to the
 * controller, and the next snapshot brings it back as the value, so no text is stored here. A
 * locked state disables the fields, while the status of the AI draft sets the button's label and
 * the notes around it. `Confirmation` reads its texts from the request body itself and takes only
 * account names and the wording from the state.
 */
import { ChevronDown, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { type PublishRequest, socialPlatforms } from '#common/cloud/answers/social.ts'
import { Button, Field, Input, Tab, TabList, TabPanel, Tabs, Textarea } from '#ui/kit/parts/index.ts'
import { checkPlatformMetadata, platformName, SOCIAL_PLATFORM_RULES, splitKeywords, titleFaults } from '../platforms.ts'
import { isLocked, type MetadataDraft, type PublishSnapshot } from '../rules/state.ts'
import type { Publishing } from './use-publish-controller.ts'

/**
 * The button stays the same in every state and only its label changes: with `unknown` it offers to
 * look up the last result instead of starting over. The `Record` type makes a new status without a
 * label a type error.
 */
const aiLabels: Record<PublishSnapshot['metadataStatus'], string> = {
  idle: 'AI 生成四平台草稿',
  failed: 'AI 生成四平台草稿',
  loading: 'AI 正在生成四平台草稿…',
  unknown: '查询上次 AI 结果',
  ready: '重新生成未编辑内容',
}

/**
 * The parent owns whether the narration is open; the `details` element only reports its toggling.
 */
type ContentProps = Publishing & { hasVideo: boolean; narrationOpen: boolean; onNarrationOpen(open: boolean): void }

/** Title, summary and keywords of each platform: drafted by the AI, finished by hand. */
export function Content({ state, controller, hasVideo, narrationOpen, onNarrationOpen }: ContentProps) {
  const { metadataStatus: status, metadataError, narration, contentPlatform } = state
  const locked = isLocked(state)
  // A platform without a draft gives `undefined`, and its panel stays empty.
  const draft = state.metadataDrafts.find(({ platform }) => platform === contentPlatform)
  return (
    <section className="stack content" aria-label="各平台发布内容">
      <header className="beside">
        <h2>各平台发布内容</h2>
        <Button
          variant="secondary"
          size="sm"
          className="push"
          disabled={locked || !hasVideo}
          busy={status === 'loading'}
          onClick={controller.generateMetadata}
        >
          <Sparkles className="icon" />
          {aiLabels[status]}
        </Button>
      </header>
      <p className="small quiet">
        AI 根据当前成片的口播原稿生成标题、摘要和关键词；修改过的字段会保留。发布前请核对各平台内容。
      </p>
      {status === 'loading' && <p role="status">正在适配抖音、视频号、快手和小红书，可先编辑内容或添加账号。</p>}
      {metadataError && (
        <p className="trouble" role="alert">
          {metadataError}
        </p>
      )}
      {(status === 'failed' || narration || narrationOpen) && (
        <details
          className="more"
          open={narrationOpen}
          onToggle={({ currentTarget }) => onNarrationOpen(currentTarget.open)}
        >
          <summary>
            {narration ? '口播原稿 · 展开核对' : '补充当前成片的口播原稿'}
            <ChevronDown className="icon" />
          </summary>
          <Textarea
            aria-label="口播原稿"
            rows={3}
            value={narration}
            disabled={locked}
            onChange={({ target }) => controller.narration(target.value)}
          />
        </details>
      )}
      {status === 'ready' && !narration && <p className="small quiet">已根据当前成片的口播原稿生成。</p>}
      <Tabs className="stack" value={contentPlatform} onValueChange={controller.contentPlatform}>
        <TabList aria-label="平台发布内容">
          {socialPlatforms.map(platform => (
            <Tab key={platform} value={platform}>
              {platformName(platform)}
            </Tab>
          ))}
        </TabList>
        <TabPanel value={contentPlatform} className="stack" tabIndex={-1}>
          {draft && <DraftFields state={state} controller={controller} draft={draft} />}
        </TabPanel>
      </Tabs>
    </section>
  )
}

/**
 * Only the count is marked as trouble when it is over the limit, not the name of the field.
 */
const counted = (name: string, count: ReactNode, isOver = false) => (
  <>
    {name} <small className="push">{isOver ? <span className="trouble">{count}</span> : count}</small>
  </>
)

/**
 * `keywordText` is what the user typed and `keywords` the list split from it. The input shows the
 * text, because one rebuilt from the list could change under the user's hands, for example by
 * losing a comma just typed. The list serves for the count.
 */
function DraftFields({ state, controller, draft }: Publishing & { draft: MetadataDraft }) {
  const { title, summary, keywords, keywordText, dirty } = draft
  const rules = SOCIAL_PLATFORM_RULES.platforms[draft.platform]
  const disabled = isLocked(state)
  // The full check waits until the AI has finished, well or badly, or until a field has been
  // edited by hand.
  const isJudged = ['ready', 'failed'].includes(state.metadataStatus) || Object.values(dirty).some(Boolean)
  // `length` counts UTF-16 units, so many an emoji counts as two. The label shows the same number,
  // so the two agree.
  const isTooLong = title.length > rules.title_max
  // The cover page's title may be too long for some platforms. What is still to be written is no fault yet.
  const ofTitle = isTooLong ? titleFaults(draft.platform, title) : []
  // With a `title_max` of 20, an untouched title of 25 is reported at once, while an empty one
  // stays without complaint until the draft is judged.
  const faults = isJudged ? checkPlatformMetadata(draft) : ofTitle
  // A `title_min` of 6 adds '，至少 6 字' to the label. A minimum of 0 or 1 adds nothing.
  const titleRules = `${rules.title_min > 1 ? `，至少 ${rules.title_min} 字` : ''}${rules.title_pattern ? '，不含标点' : ''}`
  return (
    <>
      <Field label={counted('标题', `${title.length}/${rules.title_max} 字${titleRules}`, isTooLong)}>
        <Input
          value={title}
          disabled={disabled}
          onChange={({ target }) => controller.metadataDraft({ title: target.value })}
        />
      </Field>
      <Field label={counted('摘要', `${summary.length}/${rules.summary_max} 字`)} hint={rules.summary_hint}>
        <Textarea
          rows={3}
          value={summary}
          disabled={disabled}
          onChange={({ target }) => controller.metadataDraft({ summary: target.value })}
        />
      </Field>
      <Field label={counted('关键词', `${keywords.length}/${rules.keywords_max} 个，每个最多 ${rules.keyword_max} 字`)}>
        <Input
          placeholder="用逗号分隔，可用作话题标签"
          value={keywordText}
          disabled={disabled}
          onChange={({ target }) => controller.metadataDraft({ keywords: splitKeywords(target.value) }, target.value)}
        />
      </Field>
      {faults.length > 0 && (
        <p className="trouble" role="status">
          {faults.join('；')}
        </p>
      )}
    </>
  )
}

/**
 * Used as a ref, so React calls it with the section on mounting and with null on unmounting. It
 * has to stay outside the component: a function made anew in each render would be called after
 * each one and take the focus again. `preventScroll` leaves the scrolling to the second step,
 * which puts the top of the section in view. The section's `tabIndex` of -1 is what lets it take
 * the focus.
 */
function bringUp(section: HTMLElement | null) {
  section?.focus({ preventScroll: true })
  section?.scrollIntoView({ block: 'start' })
}

/** The summary before publishing: the content, and the accounts that get it. */
export function Confirmation({ state, body }: { state: PublishSnapshot; body: PublishRequest }) {
  // Goes by the request and not by the current selection. An account that is no longer in the list
  // gets a general name instead of being left out, so there are as many names as accounts in the
  // request.
  const names = body.account_refs
    .map(ref => state.accounts.find(({ account_ref }) => account_ref === ref))
    .map(account => (account ? `${platformName(account.platform)} · ${account.display_name}` : '已选账号'))
    .join('、')
  return (
    <section ref={bringUp} tabIndex={-1} className="stack confirmation" aria-label="发布确认">
      <p>
        <b>
          {state.pending
            ? `将核实上次向 ${names} 提交的成片，请核对以下内容。`
            : `将向 ${names} 发布当前成片，请核对以下内容。`}
        </b>
      </p>
      <ul>
        {body.platform_metadata.map(({ platform, title, summary, keywords }) => (
          <li key={platform}>
            <b>
              {platformName(platform)}：{title}
            </b>
            <p>{summary}</p>
            <p className="quiet">{keywords.map(keyword => `#${keyword}`).join(' ')}</p>
          </li>
        ))}
      </ul>
    </section>
  )
}
