import type { DiagnosisPlatform } from '../../companion/state.ts'
import { flag, listOf, recordOf, shaped, text } from './shapes.ts'

/** What the mentor is told before a conversation. */
export type MentorConfig = { version: number; rules: string }

export type FoundKnowledge = {
  status: string
  mode: string
  items: readonly { title: string; content: string }[]
}

export type MentorMemory = { content: string; updated_at: number }

/** A platform, and whether the accounts on it can be read. */
export type CaptureCapability = { id: DiagnosisPlatform; available: boolean; reason?: string }

export const readCapabilities = shaped<{ platforms: readonly CaptureCapability[] }>(
  recordOf({ platforms: listOf(recordOf({ id: text, available: flag })) }),
)

/** What became of reading an account. The diagnosis examines the snapshot. */
export type AccountCapture = { id: string; status: string; message?: string; snapshot?: unknown }
