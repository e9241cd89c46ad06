import { isId, isNumberWithin, isRecord, type PlainRecord } from '#common/checks.ts'
import { isMediaTransport } from '#common/cloud/origins.ts'
import type { ThumbnailCandidate, WorksItem } from '#common/creation/works.ts'
import { parseStoredDraft } from '../projects/drafts.ts'
import { type KeyValueStore, storageKeys } from '../projects/storage.ts'
import { preferredFile } from './works.ts'

const isCandidate = (candidate: unknown, developmentOrigin: string | null): candidate is ThumbnailCandidate =>
  isRecord(candidate) &&
  isId(candidate.asset_id) &&
  (candidate.source === 'image' || candidate.source === 'video') &&
  typeof candidate.url === 'string' &&
  URL.canParse(candidate.url) &&
  isMediaTransport(new URL(candidate.url), developmentOrigin) &&
  isNumberWithin(candidate.ticket_expires_at, 0, Number.POSITIVE_INFINITY)

/** Parses the candidates for a work's thumbnail, best first. In development they may come from a local cloud. */
export function parseThumbnailCandidates(answer: unknown, developmentOrigin: string | null): ThumbnailCandidate[] {
  const candidates = isRecord(answer) ? answer.candidates : undefined
  const fits =
    Array.isArray(candidates) &&
    candidates.length <= 6 &&
    [...candidates].every(candidate => isCandidate(candidate, developmentOrigin))
  if (!fits) throw new Error('作品封面响应异常')
  return candidates
}

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})

const LONGEST_DRAFT = 10_000_000

/** The results that were made from the other sources of a project. */
const otherArtifacts = ({ otherVideos }: PlainRecord): PlainRecord[] =>
  Object.entries(recordOf(otherVideos)).map(([id, packaging]) => ({
    source: { id },
    ...recordOf(recordOf(packaging).artifacts),
  }))

/**
 * The work with the cover from the project's local draft, which the cloud may not know yet. It is that of the film that
 * the work plays and downloads; while that has none, that of the project's present film.
 */
export function localCoverOverride(
  work: WorksItem,
  userId: string,
  storage: Pick<KeyValueStore, 'getItem'>,
): WorksItem {
  const text = storage.getItem(storageKeys.projectDraft(userId, work.id))
  const stored = parseStoredDraft(text && text.length <= LONGEST_DRAFT ? text : null)
  const workflow = recordOf(stored.state === 'read' && stored.draft.workflow)
  const present = recordOf(workflow.artifacts)
  const film = preferredFile(work, 'video')?.id
  const isOfFilm = ({ video, cover }: PlainRecord) =>
    film !== undefined && recordOf(video).id === film && isRecord(cover)
  const artifacts = [present, ...otherArtifacts(workflow)].find(isOfFilm) ?? present
  const { cover } = artifacts
  if (!isRecord(cover)) return work
  const { project_id: project, reference_id: subject } = recordOf(cover.snapshot)
  // The cover of a digital human is made from `avatar`, that of a heartfelt video from `video`.
  const videos = [artifacts.source, artifacts.avatar, artifacts.video].map(video => recordOf(video).id)
  const isOtherSource = subject !== undefined && !videos.includes(subject)
  const isShown = cover.kind === 'cover' && cover.demo !== true && cover.downloadable === true
  const file = work.files.find(({ kind, id }) => kind === 'cover' && id === cover.id)
  const fits = isShown && !isOtherSource && (project === undefined || project === work.id)
  return fits && file ? { ...work, cover_asset_id: file.id } : work
}
