import type { SnapshotSource } from '#common/account.ts'
import { cloudError, failedAnswer } from '#common/cloud/exchange.ts'
import type { VoiceOperation } from '#common/creation/voice.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createSendOnce, type PendingStore, type SendOutcome } from '#common/send-once.ts'
import { settlementOf } from '#ui/creation/model/requests/settling.ts'

/** How an order stands after it was sent or looked up. */
export type Standing =
  | { state: 'done'; value: VoiceOperation }
  /** Refused, or ended without a voice: another one may be ordered. */
  | { state: 'over'; message: string }
  /** Its end isn't known: it stays stored, and asking again looks it up. */
  | { state: 'open'; message: string }
  /** The cloud has never received it. */
  | { state: 'unsent' }
  /** The form was closed or somebody else is signed in. */
  | { state: 'left' }

type Needs<Body> = {
  store: PendingStore
  snapshot: SnapshotSource
  send(body: Body, key: string): Promise<VoiceOperation>
  operation(key: string): Promise<VoiceOperation>
  /** Runs before a finished order is forgotten. */
  keep?(value: VoiceOperation): Promise<void>
  newKey?(slot: string): string
  sentences: {
    failed: string
    /** While the cloud still works on it. */
    waiting(operation: VoiceOperation): string
    /** After a failure that says nothing itself. */
    unclear: string
  }
}

const hasVoice = ({ status, asset, id, job_id }: VoiceOperation) =>
  status === 'succeeded' && (asset !== undefined || (id !== undefined && job_id !== undefined))

/** Orders that make or keep a voice: each is stored before it is sent, and looked up where its answer was lost. */
export function createVoiceOrders<Body>({ send, operation, sentences, ...needs }: Needs<Body>) {
  /** What the cloud said last about an order without an end. */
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
        return { state: 'over', message: said }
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
    /** Sends an order, or finishes what is still open in its place. */
    send: async (slot: string, body: Body) => standing(await orders.send(slot, body)),
    /** Asks what became of the open order without sending it again. */
    resume: async (slot: string) => standing(await orders.resume(slot)),
  }
}
