import type { PlainRecord } from '#common/checks.ts'
import { sourceVideoArtifact, type WorkflowState } from './state.ts'

type Artifact = { id: string; kind: string; snapshot?: PlainRecord }

/** The text that is spoken in a video, found by following its sources; empty when it is silent or unknown. */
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

/** What is known to be said in the present video. */
const spokenIn = (state: WorkflowState) =>
  narrationForAsset(sourceVideoArtifact(state)?.id, Object.values(state.artifacts))

/** The copy that the present video says: the user may have typed the next one meanwhile. */
export const copyOfVideo = (state: WorkflowState) => spokenIn(state) || state.copy

/** Whether it isn't known what the digital human says, such as one from another computer: the copy is of another video. */
export const saysUnknown = (state: WorkflowState) =>
  state.creationMode === 'digital' && state.artifacts.avatar !== undefined && spokenIn(state) === ''

const withoutSpaces = (text: string) => text.replace(/\s/g, '')

/** Whether a text is the present copy, apart from spaces and line breaks. Undefined if the text isn't known. */
const isCopy = (text: unknown, { copy }: WorkflowState) =>
  typeof text === 'string' ? withoutSpaces(text) === withoutSpaces(copy) : undefined

/** Whether the dubbing says the present copy. Undefined without a dubbing, or if its text isn't known. */
export const isCopyDubbed = (state: WorkflowState) => isCopy(state.artifacts.audio?.snapshot.text, state)

/** Whether the present video says the present copy. Undefined without a video, or if it isn't known what it says. */
export const isCopyFilmed = (state: WorkflowState) => isCopy(spokenIn(state) || undefined, state)
