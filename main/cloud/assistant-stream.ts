/*
 * Posts a message body to the assistant endpoint as the signed-in user and hands back the answer
 * as an unread stream, or the error of an envelope when the status isn't a success. The first send
 * uses the current token; a 401 leads to one more with a refreshed token and the same idempotency
 * key. `verify` compares the latest `receipt` and the expected owner before each send, on arrival,
 * and later for the reader of the stream.
 */
import type { CloudError } from '#common/cloud/exchange.ts'
import type { TokenPath } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import type { CredentialSource } from '../account/credentials.ts'
import { checkArrival, checkIdentity, discard, readFailure } from './exchange.ts'
import { streamOf } from './multipart.ts'

const MESSAGES: TokenPath = '/v1/assistant/messages'

export type AssistantAnswer =
  | {
      status: 200
      body: ReadableStream<Uint8Array>
      /** Fails once the stream's account is no longer signed in. Call it for every chunk. */
      verify(): void
    }
  | { status: number; error: CloudError }

/** Streams the embedded agent's model calls, without a time limit. */
export function createAssistantStream({
  apiOrigin,
  account,
  fetcher,
}: {
  apiOrigin: string
  account: () => CredentialSource
  fetcher: typeof fetch
}) {
  return async function assistantStream(
    body: string,
    key: string,
    expectedOwner: string,
    signal: AbortSignal,
  ): Promise<AssistantAnswer> {
    const manager = account()
    const checkOwner = () => {
      // The manager object itself must also be the same: a replaced one could have the same user
      // and generation number.
      if (account() !== manager || manager.snapshot().user?.id !== expectedOwner) throw new Failure('账号已变化')
    }
    checkOwner()
    let receipt = await manager.credentials(false)
    // Reads `receipt` when called, so after a refresh it compares with the new one.
    const verify = () => {
      checkIdentity(manager, receipt)
      checkOwner()
    }

    async function send(): Promise<Response> {
      verify()
      if (!receipt.token) throw new Failure('请先登录')
      const response = await fetcher(apiOrigin + MESSAGES, {
        method: 'POST',
        headers: {
          Authorization: `Bearer ${receipt.token}`,
          'Content-Type': 'application/json',
          'Idempotency-Key': key,
        },
        body,
        redirect: 'error',
        credentials: 'omit',
        signal,
      })
      await checkArrival(response, verify)
      return response
    }

    let response = await send()
    if (response.status === 401) {
      await discard(response)
      receipt = await manager.credentials(true, receipt.generation)
      response = await send()
    }
    if (!response.ok) return { status: response.status, error: (await readFailure(response)).cloudError }
    return { status: 200, body: response.body ?? streamOf([]), verify }
  }
}
