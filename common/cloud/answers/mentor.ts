import type { DiagnosisPlatform } from '../../companion/state.ts'
import { flag, listOf, recordOf, shaped, text } from './shapes.ts'

/** The mentor's instructions. */
export type MentorConfig = { version: number; rules: string }

export type FoundKnowledge = {
  status: string
  mode: string
  items: readonly { title: string; content: string }[]
}

export type MentorMemory = { content: string; updated_at: number }

/** Whether accounts on this platform can be captured. */
export type CaptureCapability = { id: DiagnosisPlatform; available: boolean; reason?: string }

export const readCapabilities = shaped<{ platforms: readonly CaptureCapability[] }>(
  recordOf({ platforms: listOf(recordOf({ id: text, available: flag })) }),
)

/** One capture of an account. The diagnosis validates `snapshot`. */
export type AccountCapture = { id: string; status: string; message?: string; snapshot?: unknown }
