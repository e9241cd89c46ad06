import type { SessionScope, SnapshotSource } from '#common/account.ts'
import type { CloudClient } from '../cloud/index.ts'
import { notYet } from './not-yet.ts'

/** Looks up the mentor's knowledge and rules for the agent host. */
export type MentorResources = (operation: 'prepare' | 'search', text: string, scope: SessionScope) => Promise<unknown>

export function createMentorResources(_: {
  snapshot: SnapshotSource
  request: CloudClient['request']
}): MentorResources {
  return notYet('IP 导师')
}

/** The content calendar of one account's home; the agent host writes it, too. */
export function createCompanionStore(_home: string): { execute(action: unknown, input: unknown): Promise<unknown> } {
  return { execute: notYet('内容日历') }
}
