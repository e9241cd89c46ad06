import type { Call, DesktopShell, Page } from '../../index.ts'
import type { Caller } from './bridge.ts'

type Answers = Pick<DesktopShell, 'answer' | 'answerNow'>
/** A channel of the layer's own scripts; their names begin with "~". */
export type OwnChannels = {
  calls: Record<string, (page: Page, ...args: unknown[]) => unknown>
  /** For questions that the page waits for: the name, then a text after a blank. */
  questions: Record<string, (page: Page, text: string) => unknown>
}

/** Who answers what the pages' bridges ask. */
export function createChannels(own: OwnChannels) {
  const answers = new Map<string, (call: Call, ...args: unknown[]) => unknown>()
  const questions = new Map<string, (call: Call) => unknown>()

  const public_: Answers = {
    answer: (channel, handler) => void answers.set(channel, handler),
    answerNow: (channel, handler) => void questions.set(channel, handler),
  }
  return {
    ...public_,
    async call(page: Page, caller: Caller, channel: string, args: unknown[]): Promise<unknown> {
      const ownCall = caller.mainFrame ? own.calls[channel] : undefined
      if (ownCall) return ownCall(page, ...args)
      const handler = answers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return handler({ page, ...caller }, ...args)
    },
    async question(page: Page, caller: Caller, channel: string): Promise<unknown> {
      const [, name = '', text = ''] = /^(~\S+) ?([\s\S]*)$/.exec(channel) ?? []
      const ownQuestion = caller.mainFrame ? own.questions[name] : undefined
      return ownQuestion ? ownQuestion(page, text) : questions.get(channel)?.({ page, ...caller })
    },
  }
}
