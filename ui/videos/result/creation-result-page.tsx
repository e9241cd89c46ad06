/*
 * Picks one of two result pages by the workspace's mode: one for commerce videos, one for the
 * others. Both take the versions, the chosen one, its media and the flags that lock buttons from
 * useResult, and both call useCreationGeneration for the state of an open order. The commerce page
 * also loads the job behind the version, because its text and settings come from there, while the
 * other page takes its fallbacks from the draft's form. Going on to packaging passes a function
 * for the text, so that it needn't be worked out during rendering.
 */
import { Link } from '@tanstack/react-router'
import { useState } from 'react'
import { isRecord } from '#common/checks.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { aspectOf } from '#ui/creation/media/aspect.ts'
import { ComparisonSection } from '#ui/creation/media/comparison-section.tsx'
import { directorSpeechText } from '#ui/creation/model/form/director.ts'
import type { CommerceBrief, CreationForm } from '#ui/creation/model/form/form.ts'
import { videoIntentOf } from '#ui/creation/model/form/intents.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'
import { shownPercent } from '#ui/creation/model/requests/progress.ts'
import { ProgressBar } from '#ui/creation/orders/progress-overlay.tsx'
import { CreationHeading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { Button, Failure, Field, NativeSelect, Spinner, StepFooter } from '#ui/kit/parts/index.ts'
import { CommerceSelect } from '../pieces/selects.tsx'
import { Facts, FinishButton, SaveButton, VersionPlayer } from './result-parts.tsx'
import { ideaOfVersion, type Result, useReference, useResult, useVersionJob, type Version } from './use-result.ts'
import './result.css'
import '../pieces/composer.css'

/** The finished videos of the open project. */
export const CreationResultPage = () =>
  isCommerceMode(useWorkspaceValue('mode')) ? <CommerceResultPage /> : <GenerationPreviewPage />

/** Parses a ratio such as "9:16". */
function sizeOf(ratio: string) {
  // An absent part becomes 0 by default, and one that isn't a number becomes NaN: "16" gives 16
  // and 0, "auto" gives NaN and 0.
  const [width = 0, height = 0] = ratio.split(':').map(Number)
  // NaN > 0 is false, so one test turns away NaN as well as 0, and portrait 9:16 takes over. "4:3"
  // passes as 4 by 3, which are units of a ratio and not pixels.
  return width > 0 && height > 0 ? { width, height } : { width: 9, height: 16 }
}

/**
 * The argument counts seconds and Date wants milliseconds; without the factor, present-day
 * versions would be dated January 1970. The time is given in the user's own time zone, and the
 * year is left out.
 */
const madeAt = (seconds: number) =>
  new Date(seconds * 1000).toLocaleString('zh-CN', {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  })

/** "生成预览" of the videos that were made from an idea or after another video. */
function GenerationPreviewPage() {
  // Decides several things below: whether the stage compares two videos, which text goes to the
  // packaging, and where the way back leads.
  const mode = useWorkspaceValue('mode')
  // Resumes a pending order, too, and brings its video here.
  const { status } = useCreationGeneration()
  const result = useResult('原片已过期')
  const { active, versions, version, media, busy, saving, held, pending } = result
  // Fields may be missing, hence the Partial. If the draft holds no record, the empty form leads
  // to the default ratio and to no reference video.
  const form: Partial<CreationForm> = isRecord(active?.draft.form) ? active.draft.form : {}
  // The zeros serve two ends: they fail the size test that follows, and they let the facts be
  // printed, as "0 × 0" and "0.0 秒", when the asset lacks these values.
  const { width = 0, height = 0, duration = 0 } = version?.asset ?? {}
  // The asset's own size wins if both sides are known. Otherwise the form's ratio gives the shape:
  // an asset without a size and a form with "16:9" yield 16 by 9. The facts still print the
  // asset's numbers, not this substitute.
  const size = width > 0 && height > 0 ? { width, height } : sizeOf(form.ratio ?? '9:16')
  // Locks the choice of version, the way back and finishing. A pending order isn't included: it
  // blocks finishing by a condition of its own, while an earlier version can still be chosen and
  // taken on to packaging.
  const isHeld = busy || saving || held
  // A replica's prompt tells the model how to copy the reference, not what the video is about.
  const copyOf = async () =>
    mode === 'creative' && version ? (await ideaOfVersion(version, form)) || active?.name || '' : ''
  // The error is tested first; otherwise a version whose media failed would claim to be still
  // loading.
  const message = media.error ? '视频暂无法预览' : version ? '正在加载视频…' : '暂无生成视频'
  // Only the words depend on the version; the link goes to the mode's route either way.
  const back = version ? '调整创作要求' : mode === 'creative' ? '前往灵感创意' : '前往复刻创作'
  const route = creationModeRoutes[mode]
  // A link has no disabled state, so a held button contains plain text and gets its Link only when
  // it is free. The element is placed in one of two spots: first in the footer, in outline style,
  // when there is a version, or last, as the default button, when there is none.
  const backwards = (
    <Button variant={version ? 'outline' : 'default'} size="lg" disabled={isHeld} asChild={!isHeld}>
      {isHeld ? back : <Link to={route}>{back}</Link>}
    </Button>
  )

  return (
    <WorkflowPage spacious>
      <CreationHeading title="生成预览" />
      {media.error && (
        <Failure
          title={media.error}
          action={
            <Button size="sm" variant="outline" onClick={() => void media.reload()}>
              重新加载视频
            </Button>
          }
        />
      )}
      <div className="main-and-side result">
        <section className="sheet result-stage" aria-label="生成预览">
          {mode === 'motion' || mode === 'omni' ? (
            <Comparison result={result} form={form} message={message} ratio={aspectOf(size)} />
          ) : (
            <VersionPlayer version={version} media={media} size={size}>
              {message}
            </VersionPlayer>
          )}
          <footer className="actions">
            <SaveButton saving={saving} disabled={!media.url || busy || held} onSave={() => void result.save()} />
          </footer>
        </section>
        <section className="sheet result-side" aria-label="版本与下一步">
          {status && <p className="quiet">{status}</p>}
          {version && (
            <>
              <Field label="生成版本">
                <NativeSelect
                  aria-label="选择生成版本"
                  value={version.asset.id}
                  disabled={isHeld}
                  onChange={event => result.choose(event.target.value)}
                >
                  {versions.map(({ asset, label }) => (
                    <option key={asset.id} value={asset.id}>
                      {label} · {madeAt(asset.created_at)}
                    </option>
                  ))}
                </NativeSelect>
              </Field>
              <Facts
                rows={[
                  ['视频尺寸', `${width} × ${height}`],
                  ['视频时长', `${duration.toFixed(1)} 秒`],
                ]}
              />
            </>
          )}
          <StepFooter>
            {version && backwards}
            <FinishButton busy={busy} disabled={isHeld || !media.url || pending} onFinish={result.finish} />
            <Button
              size="lg"
              busy={busy}
              disabled={saving || held || !media.url}
              onClick={() => void result.goOn(copyOf)}
            >
              继续特效包装
            </Button>
            {!version && backwards}
          </StepFooter>
        </section>
      </div>
    </WorkflowPage>
  )
}

type ComparisonProps = { result: Result; form: Partial<CreationForm>; message: string; ratio: number }

/**
 * A component of its own, so that useReference runs only in the two modes that compare, without a
 * hook being called conditionally.
 */
function Comparison({ result: { version, media }, form, message, ratio }: ComparisonProps) {
  const reference = useReference(version, form.video)
  // The page has worked out the ratio from the asset or the form, so the comparison has a shape to
  // fall back on even when neither video has told its size.
  return (
    <ComparisonSection
      resultUrl={media.url}
      result={version?.asset}
      resultMessage={message}
      referenceUrl={reference.url}
      reference={reference.asset}
      referenceMessage={reference.message}
      fallbackRatio={ratio}
    />
  )
}

/** The order of a version, whose text the packaging uses; a message when it can't be read. */
function useOrdered(version: Version | undefined) {
  // The id is missing in two situations, with no version at all and with a version that has no
  // job; the first message below is for the latter.
  const { job, error, reload } = useVersionJob(version?.jobId)
  // Allows fields to be read before the job has arrived; they are undefined then, and the page
  // shows them as still being read.
  const snapshot = job?.snapshot ?? {}
  // Anything but a record counts as no brief. That keeps the packaging button off and, once the
  // job is there, leads to the third message below.
  const brief = isRecord(snapshot.commerce) ? (snapshot.commerce as CommerceBrief) : undefined
  // The order of the cases matters, as the first match is shown: no job id, then a failed read,
  // then a job without a brief. While the job is loading none of them applies, which is how the
  // page tells waiting from failure.
  const trouble =
    (version && !version.jobId && '此版本缺少原生成任务，暂不能继续包装') ||
    (error && cleanBridgeError(error, '生成参数读取失败')) ||
    (job && !brief && '此版本的生成参数尚未读取，请重试')
  // Turns the false or undefined that the chain may end in into an empty string, so that trouble
  // is a string in every case.
  return { snapshot, brief, trouble: trouble || '', reload }
}

/** "生成预览" of product and store videos. */
function CommerceResultPage() {
  const mode = useWorkspaceValue('mode')
  // running and pending are separate: an order can be pending while nothing runs, as when its
  // outcome is unknown. The stage then shows a still spinner and a button that queries the
  // original order, instead of a progress bar.
  const { running, status, progress, queryOriginal } = useCreationGeneration()
  const result = useResult('视频暂不可用')
  const { active, versions, version, media, busy, saving, held, pending } = result
  const ordered = useOrdered(version)
  const intent = active && videoIntentOf(active)
  // The empty fallback never equals the undefined that skippedIntent starts with, so a pending
  // order without a key is shown as waiting, too, until a version is picked.
  const intentKey = intent?.key ?? ''
  const waitingFor = status || '正在查询原任务，请稍候'
  /** The pending order during which the user has chosen to see another version. */
  const [skippedIntent, setSkippedIntent] = useState<string>()
  // Skipping holds for a single order. Once a version is picked during order "a", both keys are
  // "a" and the player is shown; a later order "b" differs from the stored "a" and brings the
  // progress back. While this is true, saving is off and the facts are hidden.
  const isWaiting = pending && skippedIntent !== intentKey
  /** An earlier version is shown, which could be taken for the video that was ordered. */
  const hasFailed = Boolean(version && status && !pending && active?.draft.generationFailure)

  // The way back depends on how the draft was made: one with a commerceDirector returns to the
  // director page, the rest to the page of their mode.
  const adjust = () =>
    void navigate({ to: active?.draft.commerceDirector ? '/commerce-director' : creationModeRoutes[mode] })
  const { params, model_name: modelName } = ordered.snapshot
  // Values of a snapshot whose params aren't a record come out undefined instead of throwing; they
  // reach the page only together with a brief.
  const { resolution, ratio, duration } = isRecord(params) ? params : {}
  const unread = ordered.trouble ? '暂未读取' : '读取中…'
  // Follows the chosen version, so the choice of version and the facts vanish together when there
  // is none.
  const { asset } = version ?? {}

  return (
    <WorkflowPage spacious>
      <CreationHeading title="生成预览" />
      <div className="main-and-side result">
        <section className="sheet result-stage" aria-label="生成预览">
          {isWaiting ? (
            <div className="nothing" role="status">
              {!running && <Spinner className="still" />}
              <h2>{running ? '视频生成中' : '正在确认生成结果'}</h2>
              {running && <ProgressBar label="视频生成进度" percent={shownPercent(progress)} text={waitingFor} />}
              <p>{waitingFor}</p>
              {running && intent?.jobId && (
                <p className="small quiet phrases">可以先离开此页面，视频完成后会保存到“我的作品”。</p>
              )}
              {!running && <Button onClick={() => void queryOriginal()}>查看原任务</Button>}
            </div>
          ) : (
            <VersionPlayer version={version} media={media} size={asset ?? {}}>
              <p>{media.error || (version ? '正在准备视频预览…' : '还没有生成的视频')}</p>
              {status && <p className="small">{status}</p>}
              {media.error && (
                <Button variant="secondary" onClick={() => void media.reload()}>
                  重新加载视频
                </Button>
              )}
              {!version && <Button onClick={adjust}>前往素材与生成</Button>}
            </VersionPlayer>
          )}
          <footer className="actions">
            <SaveButton
              saving={saving}
              disabled={!version || busy || held || isWaiting}
              onSave={() => void result.save()}
            />
          </footer>
        </section>
        <section className="sheet result-side" aria-label="版本与下一步">
          {pending && <p className="quiet">{status || '视频生成中'}</p>}
          {hasFailed && <Failure title={status} />}
          {asset && (
            <>
              <Field label="生成版本">
                <CommerceSelect
                  label="选择生成版本"
                  // While the pending order is shown no version is selected: each can be picked, even a single one.
                  value={isWaiting ? '' : asset.id}
                  options={versions.map(each => ({ value: each.asset.id, label: each.label }))}
                  disabled={busy}
                  onChange={id => {
                    // Must go along with the choice: choosing alone would leave the progress on
                    // the stage and the packaging button locked. When nothing is pending, storing
                    // the key changes nothing on the page.
                    setSkippedIntent(intentKey)
                    result.choose(id)
                  }}
                />
              </Field>
              {!isWaiting && (
                <Facts
                  rows={[
                    ['模型', ordered.brief ? String(modelName ?? '') : unread],
                    ['生成设置', ordered.brief ? `${resolution} · ${ratio} · ${duration} 秒` : unread],
                    ['成片尺寸', `${asset.width ?? 0} × ${asset.height ?? 0}`],
                    ['成片时长', `${(asset.duration ?? 0).toFixed(1)} 秒`],
                  ]}
                />
              )}
            </>
          )}
          {ordered.trouble && (
            <Failure
              title={ordered.trouble}
              action={
                version?.jobId && (
                  <Button size="sm" variant="outline" disabled={busy} onClick={ordered.reload}>
                    重新读取生成信息
                  </Button>
                )
              }
            />
          )}
          <StepFooter>
            <Button variant="outline" size="lg" disabled={busy} onClick={adjust}>
              调整素材与参数
            </Button>
            <FinishButton
              busy={busy}
              disabled={!media.url || pending || busy || saving || held}
              onFinish={result.finish}
            />
            <Button
              size="lg"
              busy={busy}
              // An order of unknown outcome may stay pending for good, and doesn't hold up an earlier version.
              disabled={!media.url || isWaiting || (pending && running) || !ordered.brief}
              onClick={() => void result.goOn(() => (ordered.brief ? directorSpeechText(ordered.brief) : ''))}
            >
              继续特效包装
            </Button>
          </StepFooter>
        </section>
      </div>
    </WorkflowPage>
  )
}
