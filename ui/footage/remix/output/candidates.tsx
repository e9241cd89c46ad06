/*
 * Lists the candidates of the current job as cards and offers a retry for the shown one if it
 * failed. A click stores the candidate's id in the draft as `selected`; the parent passes back the
 * candidate to mark through `shown`.
 */
import { CircleAlert } from 'lucide-react'
import type { RemixCandidate } from '#common/creation/remix.ts'
import { Button, MediaCard, MediaGrid, Spinner } from '#ui/kit/parts/index.ts'
import { RemixAssetThumbnail } from '../asset-thumbnail.tsx'
import { UNKNOWN_OUTCOME } from '../model/job.ts'
import { lengthText } from '../model/words.ts'
import type { RemixView } from '../use-remix.ts'

/**
 * The last branch takes every status other than 'ready' and 'failed', so an unfinished candidate
 * reads as generating.
 */
const stateText = ({ status, asset }: RemixCandidate) =>
  status === 'ready' ? lengthText(asset?.duration) : status === 'failed' ? '生成失败' : '正在生成'

function Picture({ status, asset }: RemixCandidate) {
  // Written after the spread, `kind` overrides whatever kind the asset has.
  if (status === 'ready' && asset) return <RemixAssetThumbnail asset={{ ...asset, kind: 'video' }} />
  return <span className="picture">{status === 'failed' ? <CircleAlert className="icon trouble" /> : <Spinner />}</span>
}

/**
 * `shown` may be undefined: then no card is chosen and there is no retry button. A failed one can
 * be retried only with a plan, while the editor isn't locked and neither the job nor the candidate
 * has an unknown outcome.
 */
type CandidatesProps = RemixView & { shown: RemixCandidate | undefined }

/** The videos of a remix, ready or not. */
export function Candidates({ remix, state, locked, shown }: CandidatesProps) {
  const { job, draft } = state
  if (!job || job.candidates.length === 0) return null
  // Used until a candidate has an asset whose own width and height give the ratio. Without a
  // submitted aspect it is '9 / 16'.
  const otherwise = draft.submitted?.aspect === '16:9' ? '16 / 9' : '9 / 16'
  return (
    <div className="remix-candidates">
      <MediaGrid label="本次候选视频" least={104}>
        {job.candidates.map(candidate => {
          const { id, name, plan, asset } = candidate
          return (
            <MediaCard
              key={id}
              chosen={id === shown?.id}
              ratio={asset ? `${asset.width} / ${asset.height}` : otherwise}
              picture={<Picture {...candidate} />}
              title={name}
              text={
                <>
                  {stateText(candidate)}
                  {plan && <span className="summary">{plan.summary}</span>}
                </>
              }
              onClick={() => remix.update({ selected: id })}
            />
          )
        })}
      </MediaGrid>
      {shown?.status === 'failed' && (
        <Button
          variant="secondary"
          size="sm"
          disabled={locked || job.error === UNKNOWN_OUTCOME || shown.error === UNKNOWN_OUTCOME || !shown.plan}
          onClick={() => void remix.retry(shown.id)}
        >
          单独重试此视频
        </Button>
      )}
    </div>
  )
}
