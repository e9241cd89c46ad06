/*
 * Renders the preview of videos that don't come from the commerce flow: a single player or, in two
 * modes, a comparison with the reference video. The version, its media and the locking flags come
 * from useResult, and the draft's form fills in what the asset lacks. The text for the packaging
 * is taken from the form as it is at rendering, in the order intent, prompt, project name, and
 * stays empty outside creative mode.
 */
import { Link } from '@tanstack/react-router'
import { isRecord } from '#common/checks.ts'
import { aspectOf } from '#ui/creation/media/aspect.ts'
import { ComparisonSection } from '#ui/creation/media/comparison-section.tsx'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'
import { CreationHeading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, Failure, Field, NativeSelect, StepFooter } from '#ui/kit/parts/index.ts'
import { Facts, FinishButton, SaveButton, VersionPlayer } from './result-parts.tsx'
import { useReference } from './use-reference.ts'
import { type Result, useResult } from './use-result.ts'

/** "9:16" as a video's size. */
function sizeOf(ratio: string) {
  // "9:16" gives 9 and 16. A lone "9" leaves the height at 0, and letters give NaN.
  const [width = 0, height = 0] = ratio.split(':').map(Number)
  // Both sides must be above 0, a test that NaN fails as well; otherwise the shape is 9 by 16.
  return width > 0 && height > 0 ? { width, height } : { width: 9, height: 16 }
}

/**
 * Date counts in milliseconds, the argument in seconds, hence the factor. The text has month, day,
 * hour and minute in the user's time zone, but no year.
 */
const madeAt = (seconds: number) =>
  new Date(seconds * 1000).toLocaleString('zh-CN', {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  })

/** "生成预览" of the videos that were made from an idea or after another video. */
export function GenerationPreviewPage() {
  const mode = useWorkspaceValue('mode')
  // Says what has become of an order that is still open, and brings its video here.
  const { status } = useCreationGeneration()
  const result = useResult('原片已过期')
  const { active, versions, version, media, busy, saving, held, pending } = result
  // Without a usable draft the form is empty, and the code below has to cope with each field being
  // undefined.
  const form: Partial<CreationForm> = isRecord(active?.draft.form) ? active.draft.form : {}
  const { width = 0, height = 0, duration = 0 } = version?.asset ?? {}
  // Size of the frame, in order of preference: the asset's pixels, the form's ratio, 9 by 16. An
  // asset with a width of 720 but no height counts as unknown, so its 720 isn't mixed with a
  // height from the ratio.
  const size = width > 0 && height > 0 ? { width, height } : sizeOf(form.ratio ?? '9:16')
  // While any of these holds, the version can't be changed and the page can't be left by the
  // buttons for going back or finishing. A pending order blocks only finishing, so that an earlier
  // version stays usable.
  const isHeld = busy || saving || held
  // A replica's words tell the model how to copy the reference, not what the video is about.
  const copy = mode === 'creative' ? form.intent || form.prompt || active?.name || '' : ''
  // A media error outranks the version, as the loading message would be wrong for a video that has
  // failed.
  const message = media.error ? '视频暂无法预览' : version ? '正在加载视频…' : '暂无生成视频'
  const back = version ? '调整创作要求' : mode === 'creative' ? '前往灵感创意' : '前往复刻创作'
  const route = creationModeRoutes[mode]
  // The link exists only while the button is free, since disabling a button wouldn't stop a link
  // inside it from being followed. With a version the button opens the footer as a secondary step;
  // without one it closes it as the main step.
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
      <div className="result">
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
              onClick={() => void result.goOn(copy)}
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
 * Kept apart from the page so that the reference is looked up only where a comparison is shown; a
 * hook can't be called under a condition within the page itself.
 */
function Comparison({ result: { version, media }, form, message, ratio }: ComparisonProps) {
  // The form's video is passed along with the version and may be undefined, as the form is
  // partial.
  const reference = useReference(version, form.video)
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
