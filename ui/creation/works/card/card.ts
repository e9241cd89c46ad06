import type { CreationProject } from '#common/creation/projects.ts'
import type { WorksItem } from '#common/creation/works.ts'
import { reopenRouteFor } from '../../model/projects/routes.ts'
import { generationFailureMessage, isPortraitAuthorizationRequired } from '../../model/requests/settling.ts'
import {
  type Availability,
  allFilesExpired,
  downloadChoices,
  filesToKeep,
  firstPreviewableFile,
  isImageFile,
  isOnlyClip,
  localFiles,
  preferredFiles,
  workDownloadState,
  worksStatusLabel,
} from '../../model/works/works.ts'
import type { DownloadTask } from '../downloads/downloads.ts'

export type CardStatus = {
  text: string
  look: 'running' | 'waiting' | 'saved' | 'completed' | 'unmade' | 'expired' | 'failed'
  /** The running job, whose percentage is shown beside the text. */
  jobId?: string
}

function statusOf(work: WorksItem, availability: Availability, tasks: readonly DownloadTask[]): CardStatus {
  const { status = 'completed', error } = work
  if (status === 'failed') return { text: generationFailureMessage(error), look: 'failed' }
  const files = filesToKeep(work, availability)
  const states = tasks.filter(task => files.some(({ id }) => id === task.artifactId)).map(task => task.status)
  if (states.includes('downloading')) return { text: '下载中', look: 'running' }
  if (states.includes('queued')) return { text: '等待下载', look: 'waiting' }
  if (status === 'completed' && isOnlyClip(work)) return { text: '视频未生成', look: 'unmade' }
  // While another video is being made, nothing is said about those that were saved before.
  const isFilming = status !== 'completed' && work.job_kind === 'video_generate'
  const kept = isFilming ? 'none' : workDownloadState(work, availability)
  if (kept !== 'none') return { text: kept === 'downloaded' ? '已下载' : '部分已下载', look: 'saved' }
  if (status === 'completed' && allFilesExpired({ files }, availability)) return { text: '已过期', look: 'expired' }
  if (status === 'completed') return { text: worksStatusLabel(status), look: 'completed' }
  return { text: worksStatusLabel(status), look: 'running', ...(work.job_id && { jobId: work.job_id }) }
}

/** A finished, paid poster whose download has failed in the cloud. */
const isUnfetched = ({ job_kind, error }: WorksItem) => job_kind === 'poster' && error === 'IMAGE_DOWNLOAD_FAILED'

export type WorkCardView = ReturnType<typeof describeWork>

/** The content and the enabled actions of a work's card. */
export function describeWork(
  work: WorksItem,
  availability: Availability,
  tasks: readonly DownloadTask[],
  projects: readonly CreationProject[],
) {
  const needsAuthorisation = isPortraitAuthorizationRequired(work.error)
  const picture = preferredFiles(work).findLast(isImageFile)
  return {
    status: statusOf(work, availability, tasks),
    /** The file that a click opens; undefined when none is available. */
    preview: firstPreviewableFile(work, availability),
    /** The thumbnail on this machine, if there is one. */
    picture: picture && localFiles(availability, picture)[0],
    canRetry:
      work.status === 'failed' &&
      (work.retryable === true || isUnfetched(work)) &&
      Boolean(work.job_id) &&
      !needsAuthorisation,
    /** Posters have no project. */
    hasProject: work.job_kind !== 'poster',
    canEdit: reopenRouteFor(work.id, projects, work) !== undefined,
    needsAuthorisation,
    canDownload: downloadChoices(work, availability).some(({ files: available }) => available.length > 0),
  }
}
