import type { MediaAsset } from '#common/creation/media.ts'
import { timeText, type WorkflowArtifact } from '../../model/workflow/state.ts'

/** An asset of the library as the media hooks take it: a photo to look at, or a video. */
export const shownAsset = ({ id, name, kind, created_at, expires_at }: MediaAsset): WorkflowArtifact => ({
  id,
  label: name,
  kind: kind === 'photo' ? 'cover' : 'avatar',
  demo: false,
  downloadable: true,
  snapshot: {},
  createdAt: timeText(created_at),
  ...(expires_at && { expiresAt: expires_at }),
})
