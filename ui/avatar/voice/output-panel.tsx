/*
 * Plays the latest preview or the finished dubbing and offers the buttons that order new ones. The
 * workflow state holds both artifacts; the tab picks one, and its looked-up address goes to the
 * player. The two generation hooks supply phases and messages, which are turned into labels,
 * disabled states and the one line of notes in the footer. Whether the dubbing still fits the
 * settings decides which button stands out.
 */
import { Link } from '@tanstack/react-router'
import { useEffect, useId, useState } from 'react'
import type { TextRange } from '#common/creation/voice.ts'
import { useAssetMedia } from '#ui/creation/media/media-url.ts'
import { useCloudGeneration, useVoicePreview } from '#ui/creation/orders/use-generation.ts'
import { WaveformPlayer } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, StepFooter, Tab, TabList, Tabs } from '#ui/kit/parts/index.ts'
import { emotionLabel } from '../script/index.ts'
import { isOutOfDate, previewButton, recipeOf, whatIsLacking } from './rules.ts'

type Props = {
  voices: readonly { id: string; name: string }[]
  /** Something is missing that a dubbing needs. */
  blocked: boolean
  /** The selected text, which a trial speaks. */
  selection(): TextRange | undefined
  /** Called before anything plays here, to stop a voice sample. */
  onSound(): void
}

/** The player of the dubbing, and the buttons that generate it. */
export function OutputPanel({ voices, blocked, selection, onSound }: Props) {
  const { state } = useWorkflow()
  const { voicePreview } = state
  const { audio } = state.artifacts
  const { generate, busy, failure, pendingOriginal } = useCloudGeneration('voice')
  const preview = useVoicePreview()
  const panel = useId()
  const [tab, setTab] = useState<'final' | 'preview'>('final')
  // Keyed on the id, so that a new preview brings its tab forward while other state changes leave
  // the user's choice alone. When both artifacts exist at mount, this effect and the next run in
  // order, and 'final' wins.
  useEffect(() => {
    if (voicePreview?.id) setTab('preview')
  }, [voicePreview?.id])
  useEffect(() => {
    if (audio?.id) setTab('final')
  }, [audio?.id])

  // Each tab falls back to the other artifact. With the tab at 'final' and no dubbing yet, a
  // preview is shown instead of an empty player.
  const shown = tab === 'preview' ? (voicePreview ?? audio) : (audio ?? voicePreview)
  // Compared with the artifact and not with `tab`, because of that fallback: the tab, the label
  // and the badge must name what is really in the player.
  const isPreview = shown !== undefined && shown === voicePreview
  // Without the job's own URL: the looked-up one would replace it during playback.
  const media = useAssetMedia(shown?.demo ? shown : shown && { ...shown, dataUrl: undefined })
  // The artifact's own URL is used after the look-up has failed. Until then the source stays
  // undefined and the player is told 'loading'.
  const source = media.url ?? (media.failed ? shown?.dataUrl : undefined)
  const trial = previewButton(preview.phase, blocked)
  // A message during submitting or tracking is progress and gets no error style; the same field
  // counts as trouble once the preview has stopped without being done.
  const hasTrouble = preview.phase !== 'done' && !trial.busy && Boolean(preview.message)
  const unclear = pendingOriginal && !busy && '生成结果待确认，请先核对原任务。'
  // The first text that isn't empty wins: the preview's message, then the unconfirmed order, then
  // what the settings lack. When `whatIsLacking` returns '' as well, no note is drawn and the
  // recipe takes the line.
  const note = (preview.phase !== 'done' && preview.message) || unclear || whatIsLacking(state)
  // True while the dubbing matches the current settings. The link to the next step is then the
  // filled button and generating is outlined, unless an order is still unconfirmed.
  const isSpoken = audio !== undefined && !isOutOfDate(audio, state)
  // Taken from the dubbing even while the preview tab is open. It is undefined without a dubbing,
  // which also hides the link to the next step.
  const recipe = audio && recipeOf(audio, voices)
  // A temporary note takes the recipe's line, so that the layout doesn't shift.
  const reason = (
    <>
      {failure && (
        <p className="trouble" role="alert">
          本次生成失败：{failure}。
        </p>
      )}
      {note && (
        <p className={hasTrouble ? 'trouble' : undefined} role="status">
          {note}
        </p>
      )}
      {recipe && (!note || hasTrouble) && (
        <p className="voice-recipe">
          <span className="cut">{recipe.voice}</span> ·{' '}
          {recipe.emotion === null ? '参考录音表达' : emotionLabel(recipe.emotion)}
        </p>
      )}
    </>
  )

  return (
    <>
      <section className="sheet voice-output" aria-label="配音">
        {shown && (
          <header className="beside">
            <Tabs value={isPreview ? 'preview' : 'final'} onValueChange={value => setTab(value as typeof tab)}>
              <TabList aria-label="配音结果">
                {voicePreview && (
                  <Tab value="preview" aria-controls={panel}>
                    试听
                  </Tab>
                )}
                {audio && (
                  <Tab value="final" aria-controls={panel}>
                    完整配音
                  </Tab>
                )}
              </TabList>
            </Tabs>
            {isOutOfDate(shown, state) && <span className="badge">{isPreview ? '上一设置的试听' : '已生成版本'}</span>}
          </header>
        )}
        <div id={panel} {...(shown && { role: 'tabpanel', 'aria-label': isPreview ? '试听' : '完整配音' })}>
          <WaveformPlayer source={source} missing={shown && (media.failed ? 'failed' : 'loading')} onPlay={onSound} />
        </div>
      </section>
      <StepFooter reason={reason}>
        <Button
          variant="secondary"
          size="lg"
          busy={trial.busy}
          disabled={trial.disabled}
          onClick={() => {
            onSound()
            // The selection is read at the click, so the panel needs no new render when it
            // changes.
            preview.generate(selection())
          }}
        >
          {trial.label}
        </Button>
        <Button
          variant={isSpoken && !pendingOriginal ? 'outline' : 'default'}
          size="lg"
          busy={busy}
          // An order is looked up also where the settings allow no new one.
          disabled={blocked && !pendingOriginal}
          onClick={() => {
            onSound()
            // The same call serves a new order and the look-up of a pending one; only the label
            // differs here.
            void generate()
          }}
        >
          {busy ? '正在生成' : pendingOriginal ? '查询本次结果' : '生成配音'}
        </Button>
        {recipe && (
          <Button asChild variant={isSpoken && !pendingOriginal ? 'default' : 'outline'} size="lg">
            <Link to="/avatar">前往生成数字人</Link>
          </Button>
        )}
      </StepFooter>
    </>
  )
}
