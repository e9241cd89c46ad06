import type { SnapshotSource } from '#common/account.ts'
import type { CloudClient } from '../cloud/index.ts'
import { notYet } from './not-yet.ts'

/** Looks up the mentor's knowledge and rules for the agent host. */
export type MentorResources = (input: unknown) => Promise<unknown>

export function createMentorResources(_: {
  snapshot: SnapshotSource
  request: CloudClient['request']
}): MentorResources {
  return notYet('IP 导师')
}
