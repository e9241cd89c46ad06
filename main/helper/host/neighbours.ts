import type { HostContext } from '#platform/agent/index.ts'

/** What the main process asks of subsystems that are still to come. */
export type MentorService = { execute(operation: string, fields: Record<string, unknown>): Promise<unknown> }

/** Its screen stands already, and shows this sentence. */
export const createMentorHostService = (_ctx: HostContext, _home: string): MentorService => ({
  execute: async () => {
    throw new Error('IP 导师正在制作，即将开放')
  },
})
