/*
 * Shows the open article's cover with its title laid over it, and orders a new cover or a
 * download. CoverDialog reads the article and the page state and hands values and callbacks to
 * ArticleCoverDialog, which keeps the state of the preview. The wish for changes lives in
 * useCoverWish, is edited as text or through the preset buttons of CoverFeedback, and goes along
 * trimmed when the user asks for another cover.
 */
import { useState } from 'react'
import { type ArticleCover, untitled } from '#common/articles/records.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Checkbox, Field, Textarea } from '#ui/kit/parts/index.ts'
import { useAct, useArticle, useGeneration, useGrowth, useGrowthPage } from '../page/context.ts'
import { isBusy } from '../page/tasks.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import { requestWechatGrowth } from '../request.ts'
import { addCoverPreset, COVER_FEEDBACK_PRESETS, hasCoverPreset, MAX_COVER_FEEDBACK } from './cover-presets.ts'
import { useCoverWish } from './cover-wish.ts'
import './choices.css'

/**
 * The instruction stays the same whatever the user wants changed; the wish travels separately as
 * coverFeedback, which buildGrowthTask puts on a line below the instruction.
 */
const otherCover = '重新设计一张贴合这篇文章主题的公众号封面，画面有层次，不要文字。'

/** "文章封面" of the open article. */
export function CoverDialog() {
  const page = useGrowthPage()
  const { start } = useGeneration()
  const busy = useGrowth(isBusy)
  const articleId = useArticle(article => article?.articleId ?? '')
  const cover = useArticle(article => article?.cover)
  const title = useArticle(article => article?.title ?? '')
  const close = () => page.set({ dialog: null })
  // Stands below the hooks because React needs them to run in the same order on every render, with
  // or without a cover.
  if (!cover) return null
  // The key makes React mount the dialog anew for another cover. useCoverWish reads the storage
  // only for its initial state, so without the key a wish about the former cover would stay in the
  // form.
  return (
    <ArticleCoverDialog
      key={cover.assetId}
      articleId={articleId}
      cover={cover}
      title={title === untitled ? '' : title}
      busy={busy}
      onClose={close}
      onRegenerate={feedback => {
        // Closes at once, without waiting for the generation. The wish isn't cleared here, so it
        // is back when the dialog opens again with the same cover.
        close()
        void start('cover', { instruction: otherCover, coverFeedback: feedback })
      }}
      onDownload={() => requestWechatGrowth('imageExport', { articleId })}
    />
  )
}

type CoverDialogProps = {
  articleId: string
  cover: Pick<ArticleCover, 'src' | 'alt' | 'assetId'>
  /** Only laid over the picture in this preview: the cover itself contains no text. */
  title: string
  busy: boolean
  onClose(): void
  onRegenerate(feedback: string): void
  onDownload(): Promise<unknown>
}

/** The cover with the article's title over it, and a form for changes to it. */
function ArticleCoverDialog({ articleId, cover, title, busy, onClose, onRegenerate, onDownload }: CoverDialogProps) {
  // Affects the preview alone: neither the download nor the new order is told about it.
  const [titled, setTitled] = useState(true)
  const [feedback, setFeedback] = useCoverWish(articleId, cover)
  // Starts unfolded when a stored wish came back. Folding the form hides the wish but doesn't drop
  // it; '重新生成' still sends it.
  const [open, setOpen] = useState(feedback !== '')
  const [download, downloading] = useAct(onDownload)
  return (
    <GrowthModal
      title="文章封面"
      className="cover-dialog"
      opensItself
      // The wish is stored.
      holdsWork={false}
      onClose={onClose}
      footer={
        <>
          <div className="note">
            <Checkbox label="预览标题效果" checked={titled} onChange={setTitled} />
          </div>
          <Button variant="outline" disabled={busy} onClick={() => onRegenerate(feedback.trim())}>
            重新生成
          </Button>
          <Button busy={downloading} onClick={download}>
            下载封面
          </Button>
        </>
      }
    >
      <figure>
        <img src={cover.src} alt={cover.alt} />
        {titled && title.trim() !== '' && <figcaption>{title}</figcaption>}
      </figure>
      <Button variant="link" aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? '收起修改 ⌃' : '不满意？我要修改 ⌄'}
      </Button>
      {open && <CoverFeedback value={feedback} disabled={busy} onChange={setFeedback} />}
    </GrowthModal>
  )
}

type CoverFeedbackProps = { value: string; disabled: boolean; onChange(value: string): void }

function CoverFeedback({ value, disabled, onChange }: CoverFeedbackProps) {
  // A press only ever adds. Pressing a preset that is already there leaves its line in place, and
  // the user takes it out by editing the text.
  function add(id: string) {
    const next = addCoverPreset(value, id)
    // The textarea's maxLength limits only what the user enters, so a text put together by a
    // button is measured here, in the same UTF-16 units. With 580 characters in the field, a
    // prompt of 33 and its line break make 614: the toast appears and the text stays as it was.
    if (next.length > MAX_COVER_FEEDBACK) toast.error('修改意见最多 600 字，请先精简后再添加')
    else onChange(next)
  }
  // Whether a preset shows as pressed is worked out from the text itself, so changing one
  // character of its line releases the button.
  return (
    <div className="stack">
      {COVER_FEEDBACK_PRESETS.map(({ name, presets }) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a line that wraps
        <div key={name} className="presets" role="group" aria-label={name}>
          <span className="small quiet">{name}</span>
          <div className="chips">
            {presets.map(preset => (
              <button
                key={preset.id}
                type="button"
                className="choice"
                aria-pressed={hasCoverPreset(value, preset)}
                disabled={disabled}
                onClick={() => add(preset.id)}
              >
                {preset.label}
              </button>
            ))}
          </div>
        </div>
      ))}
      <Field label="修改意见（选填）">
        <Textarea
          rows={2}
          maxLength={MAX_COVER_FEEDBACK}
          placeholder="比如：画面再简洁一点，主体放在中间，改成暖色调"
          value={value}
          disabled={disabled}
          onChange={({ target }) => onChange(target.value)}
        />
      </Field>
    </div>
  )
}
