/*
 * Shows the covers made for the present video as cards, and makes the clicked one the project's
 * cover. Job results flow from the queries through `candidatesOf`, which runs twice: first to
 * learn which jobs are still without a cover, then with their results added. Each card signs the
 * URL of its own picture once it comes near the visible area. Choosing a card also restores the
 * settings its cover was ordered with, by way of `chooseCandidate`.
 */
import { useQueries } from '@tanstack/react-query'
import { useState } from 'react'
import { hasEnded } from '#common/creation/jobs.ts'
import { isInCloud, type MediaAsset } from '#common/creation/media.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { resolveAssetMedia, useSignedMediaUrl } from '#ui/creation/media/media-url.ts'
import { useCoverCatalog } from '#ui/creation/media/queries.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import { jobFailureMessage } from '#ui/creation/model/requests/settling.ts'
import { artifactFromMedia, type WorkflowArtifact } from '#ui/creation/model/workflow/state.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { MediaCard, MediaGrid, Spinner } from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { type Candidate, type CoverJob, type CoverJobs, candidatesOf, coversIn } from './candidates.ts'
import { chooseCandidate } from './document.ts'
import './editor.css'

const ASK_AGAIN_MS = 3000

/** A project may have dozens of covers. */
const fewAtOnce = limiter(4)

/** `asset`: the job's cover, where it is known. One that is neither in the cloud nor on this computer counts as failed. */
async function readCoverJob(userId: string | undefined, id: string, asset?: MediaAsset): Promise<CoverJob> {
  // The outcomes drive the polling: a cover or a failure ends it, an empty object means "ask
  // again", and a thrown error is retried by the query.
  try {
    // Called only for its rejection; the resolved media is dropped. It comes before the job is
    // read, so a file that is gone ends here without asking the cloud.
    if (asset && !isInCloud(asset))
      await resolveAssetMedia({ id: asset.id, expiresAt: asset.expires_at }, userId, getDesktopBridge(), cloudApi.media)
    const job = await cloudApi.job(id)
    const { status, artifact_id: coverId, snapshot } = job
    if (status === 'succeeded' && coverId) {
      const media = asset ? { asset, expires_at: asset.expires_at } : await cloudApi.media(coverId)
      return { cover: artifactFromMedia('cover', media, snapshot) }
    }
    // A job that is still running gives an empty object, and so does one that succeeded without an
    // artifact id.
    return hasEnded(job) && status !== 'succeeded' ? { failure: jobFailureMessage(job) } : {}
  } catch (error) {
    // Returned as data rather than thrown, since `retry: true` would otherwise repeat a request
    // for something that is gone.
    if (isGone(error)) return { failure: cleanBridgeError(error, '封面已过期') }
    throw error
  }
}

/** Reads jobs that make covers, until each has ended. */
function useCoverJobs(jobs: readonly { id: string; asset?: MediaAsset }[]): CoverJobs {
  const session = useSession()
  const userId = session.user?.id
  const found = useQueries({
    queries: jobs.map(({ id, asset }) => ({
      queryKey: ['cover-job', accountKey(session), id],
      // The limiter is shared by the whole module, so both calls of `useCoverJobs` together run at
      // most four reads at a time.
      queryFn: () => fewAtOnce(() => readCoverJob(userId, id, asset)),
      networkMode: 'always' as const,
      // With growing pauses: the cloud may be down for long.
      retry: true,
      staleTime: Number.POSITIVE_INFINITY,
      // Gives `false`, which stops the polling, once there is a cover or a failure; until then it
      // gives 3000.
      refetchInterval: ({ state: { data } }: { state: { data?: CoverJob } }) =>
        !(data?.cover || data?.failure) && ASK_AGAIN_MS,
    })),
  })
  // `useQueries` returns its results in the order of its queries, so the index pairs each job with
  // its answer. A job not yet answered gets an empty object.
  return new Map(jobs.map(({ id }, at) => [id, found[at]?.data ?? {}]))
}

function useCandidates(): Candidate[] {
  const { state } = useWorkflow()
  const outputs = usePicked(useWorkspaceStore().store, ({ active }) => active?.outputs) ?? []
  const { cover } = state.artifacts
  const [seen, setSeen] = useState<readonly WorkflowArtifact[]>([])
  // Setting state during render makes React render again at once, and the check keeps that from
  // looping. With A seen and B arriving the list becomes B, A; going back to A leaves it as it is.
  if (cover && !seen.some(({ id }) => id === cover.id)) setSeen([cover, ...seen])

  const made = useCoverJobs(coversIn(outputs).map(({ job: id, asset }) => ({ id, asset })))
  // Filtered with `made` alone on purpose: a job that has finished still counts as `making` in
  // this pass, so its query stays mounted and its cover reaches the merged map below. Filtering by
  // the merged results would drop it as soon as it was done.
  const others = useCoverJobs(candidatesOf(state, outputs, seen, made).filter(({ making }) => making))
  return candidatesOf(state, outputs, seen, new Map([...made, ...others]))
}

/** All covers of the present video, to choose among. */
export function CoverCandidates() {
  const { state, textBusy, update } = useWorkflow()
  const { items } = useCoverCatalog()
  const { cover: present } = state.artifacts
  const candidates = useCandidates()
  // Also true of an empty list, so nothing is shown without candidates or when the present cover
  // is the only one.
  if (candidates.every(({ id }) => id === present?.id)) return null
  return (
    <section className="cover-candidates">
      <h3>选择封面候选</h3>
      <MediaGrid label="选择封面候选" className="scrolls">
        {candidates.map((candidate, index) => (
          <CandidateCard
            key={candidate.id}
            {...candidate}
            number={index + 1}
            chosen={candidate.id === present?.id}
            // The description comes with its cover, and a title that is being written from another one would be lost.
            disabled={textBusy}
            onChoose={(cover, first) => update(chooseCandidate(state, cover, first, items))}
          />
        ))}
      </MediaGrid>
    </section>
  )
}

type CardProps = Candidate & {
  number: number
  chosen: boolean
  disabled: boolean
  onChoose(cover: WorkflowArtifact, first: WorkflowArtifact): void
}

/**
 * `first` falls back to the cover itself, for a candidate whose order has no first cover read yet.
 */
function CandidateCard({ cover, first = cover, making, failure, number, chosen, disabled, onChoose }: CardProps) {
  const { near, watch } = useNear()
  /** A picture that is there needs no fresh URLs, which the cloud would be asked for every few minutes. */
  const [loaded, setLoaded] = useState<{ source: string; revision: number }>()
  // Once the picture has loaded, the hook gets undefined and the card keeps the source and
  // revision stored in `loaded`.
  const media = useSignedMediaUrl(near && !loaded ? cover : undefined)
  const { source, revision } = loaded ?? media
  const trouble = failure ?? (isGone(media.error) ? '封面已过期' : undefined)
  const picture = (
    <span ref={watch} className="picture">
      {source && !trouble && (
        <img
          key={revision}
          src={source}
          alt="生成的封面候选"
          draggable={false}
          onLoad={() => setLoaded({ source, revision })}
          onError={() => void media.recover()}
        />
      )}
      {(making || trouble) && (
        <span className={trouble ? 'instead small trouble' : 'instead small'} title={trouble}>
          {making && <Spinner />}
          {trouble ?? '正在生成…'}
        </span>
      )}
    </span>
  )
  return (
    <MediaCard
      picture={picture}
      title={<span className="only-spoken">候选 {number}</span>}
      chosen={chosen}
      disabled={disabled || !cover || trouble !== undefined}
      onClick={() => cover && first && onChoose(cover, first)}
    />
  )
}
