import type { PlainRecord } from '#common/checks.ts'

type Artifact = { id: string; kind: string; snapshot?: PlainRecord }

/** What is spoken in a video, found through what it was made from; empty where nothing is, or nobody knows. */
export function narrationForAsset(assetId: string | undefined, artifacts: readonly (Artifact | undefined)[]): string {
  const unvisited = new Map(artifacts.map(artifact => [artifact?.id, artifact]))
  for (let id: unknown = assetId; typeof id === 'string' && id; ) {
    const { kind, snapshot } = unvisited.get(id) ?? {}
    unvisited.delete(id)
    if (!snapshot || snapshot.mute_source === true || snapshot.voice_mode === 'mute') break
    if (kind === 'audio' || kind === 'voice') return typeof snapshot.text === 'string' ? snapshot.text : ''
    id = typeof snapshot.audio_id === 'string' ? snapshot.audio_id : snapshot.reference_id
  }
  return ''
}
