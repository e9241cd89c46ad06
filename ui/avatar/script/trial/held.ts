import type { VoiceAnnotation } from '#common/creation/voice.ts'

/** What a page around the editor holds. */
export type Held = { text: string; annotations: readonly VoiceAnnotation[] }

declare global {
  interface Window {
    trial: Held & { give(script: Held): void }
  }
}
