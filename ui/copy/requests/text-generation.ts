import { recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import type { CopyGeneration, CopyVariant, SourceOrder } from '#common/cloud/answers/texts.ts'
import { cleanBridgeError, codeOf, Failure, messageOf, statusOf } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useWork, useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import type { TextAnswer } from './ledger.ts'

export type TextGenerationNeeds = {
  cloud: Pick<typeof cloudApi, 'generateText' | 'generateFromSource' | 'fissionCopyHistory'>
  acquireTextTask(): (() => void) | undefined
  isShown(): boolean
}

// Validated here and not in the API's tables, because the ledger validates the same two requests by rules of its own.
const written = recordOf({ text })
const writtenFromSource = recordOf({ text, action: text, source: recordOf({ kind: text, id: text }) })

/**
 * Texts that don't go through the account's ledger. Each operation returns undefined while another text is being
 * written, and after unmount. A failure is reported, except that of `fromHistory`, which rejects with its status.
 */
export function createTextGeneration({ cloud, acquireTextTask, isShown }: TextGenerationNeeds) {
  async function alone<Answer>(work: () => Promise<Answer>): Promise<Answer | undefined> {
    const release = acquireTextTask()
    if (!release) return undefined
    try {
      const answer = await work()
      return isShown() ? answer : undefined
    } catch (error) {
      if (!isShown()) return undefined
      throw new Failure(cleanBridgeError(error, '文字生成失败'), { status: statusOf(error), code: codeOf(error) })
    } finally {
      release()
    }
  }
  const reported = <Answer>(work: () => Promise<Answer>) =>
    alone(work).catch(error => void toast.error(messageOf(error)))

  return {
    run: (kind: string, input: string, context = '', useMyContext = true) =>
      reported(() =>
        cloud
          .generateText(kind, input, context, undefined, undefined, useMyContext)
          .then(shaped<TextAnswer & { review?: unknown }>(kind === 'review' ? recordOf({}) : written)),
      ),
    fromSource: (body: SourceOrder) =>
      reported(() => cloud.generateFromSource(body).then(shaped<CopyGeneration>(writtenFromSource))),
    fromHistory: (id: string, variant: CopyVariant, key: string) =>
      alone(() => cloud.fissionCopyHistory(id, variant, key)),
  }
}

export type TextGeneration = ReturnType<typeof createTextGeneration>

/** The same for a component; `busy` while any text of the project is being written. */
export function useTextGeneration(): TextGeneration & { busy: boolean } {
  const { acquireTextTask, textBusy } = useWorkflow()
  const { isStill } = useWork()
  return {
    ...createTextGeneration({ cloud: cloudApi, acquireTextTask, isShown: isStill }),
    busy: textBusy,
  }
}
