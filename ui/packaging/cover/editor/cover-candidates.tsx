import { useEffect, useRef, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCoverCatalog } from '#ui/creation/media/queries.ts'
import { artifactFromMedia, type WorkflowArtifact } from '#ui/creation/model/workflow/state.ts'
import { pollJob } from '#ui/creation/orders/results.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { LazyPicture, MediaCard, MediaGrid, Spinner } from '#ui/kit/parts/index.ts'
import { coverStanding } from '../rules.ts'
import './editor.css'
import { useSignedMediaUrl } from '#ui/creation/media/media-url.ts'
import { candidateJobsOf, candidateRoot, chooseCandidate } from './document.ts'

/** The covers of one order, to choose among. */
export function CoverCandidates() {
  const { state, read, update } = useWorkflow()
  const { items } = useCoverCatalog()
  const { cover } = state.artifacts

  const seen = useRef(cover?.id)
  useEffect(() => {
    const now = read()
    // Dismissed candidates stay dismissed when the page is opened again, unless they arrived while it was closed.
    const isNew = seen.current !== cover?.id || now.coverCandidateRoot !== null || coverStanding(now).matches
    seen.current = cover?.id
    if (isNew && candidateJobsOf(cover).length > 0 && now.coverCandidateRoot?.id !== cover?.id)
      update({ coverCandidateRoot: cover })
  }, [cover, read, update])

  const root = candidateRoot(state)
  const jobs = candidateJobsOf(root)
  if (!root || jobs.length === 0) return null
  const tile = {
    chosenId: cover?.id,
    onChoose: (result: WorkflowArtifact) => update(chooseCandidate(state, result, root, items)),
  }
  return (
    <section className="cover-candidates">
      <h3>选择封面候选</h3>
      <MediaGrid key={root.id} label="选择封面候选">
        <Candidate {...tile} number={1} result={root} />
        {jobs.map((job, index) => (
          <AwaitedCandidate key={job} {...tile} number={index + 2} job={job} />
        ))}
      </MediaGrid>
    </section>
  )
}

type TileProps = { number: number; chosenId: string | undefined; onChoose(result: WorkflowArtifact): void }
type Outcome = { result?: WorkflowArtifact; failure?: string }

function AwaitedCandidate({ job, ...tile }: TileProps & { job: string }) {
  const [outcome, setOutcome] = useState<Outcome>({})
  useEffect(
    () =>
      pollJob(job, {
        job: cloudApi.job,
        media: cloudApi.media,
        status() {},
        complete: ({ snapshot }, media) => setOutcome({ result: artifactFromMedia('cover', media, snapshot) }),
        failed: failure => setOutcome({ failure }),
      }),
    [job],
  )
  return <Candidate {...tile} {...outcome} />
}

function Candidate({ number, result, failure, chosenId, onChoose }: TileProps & Outcome) {
  const { source, revision, recover } = useSignedMediaUrl(result)
  const picture = result ? (
    <LazyPicture key={revision} src={source} alt="生成的封面候选" onError={() => void recover()} />
  ) : (
    <span className={failure ? 'instead small trouble' : 'instead small'} title={failure}>
      {!failure && <Spinner />}
      {failure ?? '正在生成…'}
    </span>
  )
  return (
    <MediaCard
      picture={picture}
      title={<span className="only-spoken">候选 {number}</span>}
      chosen={result !== undefined && result.id === chosenId}
      disabled={!result}
      onClick={() => result && onChoose(result)}
    />
  )
}
