import type { WorkflowArtifact, WorkflowState } from './state.ts'

/** The music settings that a finished film was ordered with. */
export function musicOfFilm({ snapshot }: WorkflowArtifact): Partial<WorkflowState> {
  const { bgm_id: bgmId, bgm_volume: volume } = snapshot
  if (typeof bgmId !== 'string' || !bgmId) return { bgm: false }
  return { bgm: true, bgmId, ...(typeof volume === 'number' && { bgmVolume: Math.round(volume * 100) }) }
}

/** Whether the finished film lacks the music that is chosen now, or has it at another volume. */
export function isMusicOutdated(state: WorkflowState): boolean {
  const { artifacts, bgm, bgmId } = state
  // A track that is still to be matched isn't chosen: any music will do.
  if (!artifacts.video || (bgm && !bgmId)) return false
  return Object.entries(musicOfFilm(artifacts.video)).some(
    ([name, value]) => value !== state[name as keyof WorkflowState],
  )
}
