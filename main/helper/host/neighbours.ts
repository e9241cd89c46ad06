import type { HostContext } from '#platform/agent/index.ts'

/** What the main process asks of subsystems that are still to come; until then it hears that they aren't connected. */
export type MentorService = { execute(operation: string, fields: Record<string, unknown>): Promise<unknown> }
export type ArticleService = { execute(input: unknown): Promise<unknown> }

export const createMentorHostService = (_ctx: HostContext, _home: string): MentorService | undefined => undefined
export const createGrowthHostService = (_ctx: HostContext, _home: string): ArticleService | undefined => undefined
