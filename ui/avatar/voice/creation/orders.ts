import type { SnapshotSource } from '#common/account.ts'
import { cloudError, failedAnswer } from '#common/cloud/exchange.ts'
import type { VoiceOperation } from '#common/creation/voice.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { createSendOnce, type PendingStore, type SendOutcome } from '#common/send-once.ts'
import { settlementOf } from '#ui/creation/model/requests/settling.ts'

/** The outcome of sending an order or looking it up. */
export type Standing =
  | { state: 'done'; value: VoiceOperation }
  /** Refused, or ended without a voice: another one may be ordered. `gone`: the cloud has deleted what it is made of. */
  | { state: 'over'; message: string; gone?: boolean }
  /** The outcome is unknown: the order stays stored, and the next press looks it up. */
  | { state: 'open'; message: string }
  /** The cloud has never received it. */
  | { state: 'unsent' }
  /** The form was closed, or another account has signed in. */
  | { state: 'left' }

type Needs<Body> = {
  store: PendingStore
  snapshot: SnapshotSource
  send(body: Body, key: string): Promise<VoiceOperation>
  operation(key: string): Promise<VoiceOperation>
  /** Runs before a finished order is removed from the store. */
  keep?(value: VoiceOperation): Promise<void>
  newKey?(slot: string): string
  sentences: {
    failed: string
    /** The message while the cloud still works on the order. */
    waiting(operation: VoiceOperation): string
    /** The message for a failure that has none of its own. */
    unclear: string
  }
}

const hasVoice = ({ status, asset, id, job_id }: VoiceOperation) =>
  status === 'succeeded' && (asset !== undefined || (id !== undefined && job_id !== undefined))

/**
 * Sends paid orders that create or save a voice: each is stored first, and looked up by its key when the answer was
 * lost.
 */
export function createVoiceOrders<Body>({ send, operation, sentences, ...needs }: Needs<Body>) {
  /** The cloud's last message about an unfinished order. */
  let said = ''
  const hasEnded = (answer: VoiceOperation) => {
    const ended = answer.status === 'failed' || hasVoice(answer)
    said = ended ? '' : sentences.waiting(answer)
    return ended
  }

  const orders = createSendOnce<VoiceOperation>({
    ...needs,
    settles: error => settlementOf('voiceCreation', error),
    async send(body, key) {
      try {
        const answer = await send(body as Body, key)
        return hasEnded(answer) ? answer : cloudError(0, said)
      } catch (error) {
        said = cleanBridgeError(error, sentences.unclear)
        return failedAnswer(error)
      }
    },
    async find(key) {
      try {
        const answer = await operation(key)
        if (answer.status === 'unknown') return { state: 'none' }
        return hasEnded(answer) ? { state: 'found', value: answer } : { state: 'unclear' }
      } catch (error) {
        said = cleanBridgeError(error, sentences.unclear)
        return { state: 'unclear' }
      }
    },
  })

  function standing(outcome: SendOutcome<VoiceOperation> | null): Standing {
    switch (outcome?.state) {
      case undefined:
        return { state: 'unsent' }
      case 'changed':
        return { state: 'left' }
      case 'refused':
        return { state: 'over', message: said, gone: isGone(outcome.error) }
      case 'unclear':
        return { state: 'open', message: said }
      case 'done': {
        const { value } = outcome
        return value.status === 'failed'
          ? { state: 'over', message: value.message || sentences.failed }
          : { state: 'done', value }
      }
    }
  }

  return {
    /** Sends an order, or resumes the pending one in its slot. */
    send: async (slot: string, body: Body) => standing(await orders.send(slot, body)),
    /** Looks the pending order up without sending it again. */
    resume: async (slot: string) => standing(await orders.resume(slot)),
  }
}
