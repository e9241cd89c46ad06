/*
 * Renders the page that waits for a commerce video, plays it, offers its versions and leads on to
 * packaging or finishing. useResult supplies the versions, the chosen one and its media; the job
 * id of that version leads to the job, whose snapshot holds the brief that the packaging text is
 * built from. A pending order takes over the stage until the user picks a version.
 */
import { useState } from 'react'
import { isRecord } from '#common/checks.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { directorSpeechText } from '#ui/creation/model/form/director.ts'
import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import { videoIntentOf } from '#ui/creation/model/form/intents.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'
import { shownPercent } from '#ui/creation/model/requests/progress.ts'
import { ProgressBar } from '#ui/creation/orders/progress-overlay.tsx'
import { CreationHeading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { Button, Failure, Field, Spinner, StepFooter } from '#ui/kit/parts/index.ts'
import { CommerceSelect } from '../pieces/commerce-select.tsx'
import { Facts, FinishButton, SaveButton, VersionPlayer } from './result-parts.tsx'
import { useResult, type Version } from './use-result.ts'
import { useVersionJob } from './use-result-media.ts'

/** What was ordered for a version, which the packaging takes its words from; a sentence where that isn't known. */
function useOrdered(version: Version | undefined) {
  // The id is undefined both without a version and for a version without a job; only the second is
  // reported by the first case of trouble below.
  const { job, error, reload } = useVersionJob(version?.jobId)
  // Until the job is there an empty object stands in, so the page can take fields from the
  // snapshot without checks and gets undefined.
  const snapshot = job?.snapshot ?? {}
  const brief = isRecord(snapshot.commerce) ? (snapshot.commerce as CommerceBrief) : undefined
  // The first case that applies wins. A missing job id leads, because then there is no job to read
  // again, and the page offers its retry button only with an id. A job that is still loading
  // matches no case: it gives neither trouble nor a brief.
  const trouble =
    (version && !version.jobId && '此版本缺少原生成任务，暂不能继续包装') ||
    (error && cleanBridgeError(error, '生成参数读取失败')) ||
    (job && !brief && '此版本的生成参数尚未读取，请重试')
  // The chain can end in false or undefined; the page gets an empty string instead, so trouble can
  // serve as a title and as a condition.
  return { snapshot, brief, trouble: trouble || '', reload }
}

/** "生成预览" of product and store videos. */
export function CommerceResultPage() {
  const mode = useWorkspaceValue('mode')
  const { running, status, progress, queryOriginal } = useCreationGeneration()
  const result = useResult('视频暂不可用')
  const { active, versions, version, media, busy, saving, held, pending } = result
  const ordered = useOrdered(version)
  const intent = active && videoIntentOf(active)
  // Empty without an intent, which still differs from the undefined that lookedDuring starts with,
  // so a pending order is waited for even when it has no key here.
  const intentKey = intent?.key ?? ''
  const waitingFor = status || '正在查询原任务，请稍候'
  /** The order during which the user wanted to see another version. */
  const [lookedDuring, setLookedDuring] = useState<string>()
  // Keys are compared instead of keeping a flag, so that looking away counts for one order only.
  // After a pick during order "a" the page stops waiting for it; once order "b" is pending, "a" no
  // longer matches and the progress takes the stage again.
  const isWaiting = pending && lookedDuring !== intentKey

  // A draft with a commerceDirector goes back to the director page, any other to the route of the
  // mode.
  const adjust = () =>
    void navigate({ to: active?.draft.commerceDirector ? '/commerce-director' : creationModeRoutes[mode] })
  const { params, model_name: modelName } = ordered.snapshot
  // With params missing or of another shape the three values are undefined; the settings row
  // prints them only when there is a brief.
  const { resolution, ratio, duration } = isRecord(params) ? params : {}
  // Stands in for rows that need the brief: trouble means that it couldn't be read, no trouble
  // that the read is still under way.
  const unread = ordered.trouble ? '暂未读取' : '读取中…'
  // Undefined without a version, which hides the choice of version and the facts.
  const { asset } = version ?? {}

  return (
    <WorkflowPage spacious>
      <CreationHeading title="生成预览" />
      <div className="result">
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
          {asset && (
            <>
              <Field label="生成版本">
                <CommerceSelect
                  label="选择生成版本"
                  // While the page shows the order, no version is chosen: each can be picked, the only one, too.
                  value={isWaiting ? '' : asset.id}
                  options={versions.map(each => ({ value: each.asset.id, label: each.label }))}
                  disabled={busy}
                  onChange={id => {
                    // Ends the waiting view for this order; without it, a pick would change the
                    // version while the stage went on showing the progress.
                    setLookedDuring(intentKey)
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
              disabled={!media.url || pending || !ordered.brief}
              onClick={() => void (ordered.brief && result.goOn(directorSpeechText(ordered.brief)))}
            >
              继续特效包装
            </Button>
          </StepFooter>
        </section>
      </div>
    </WorkflowPage>
  )
}
