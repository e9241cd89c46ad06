/*
 * Turns request frames from a phone into HTTP-like calls and sends their answers back as frames. A
 * first frame registers the request, body frames fill it, and the closing body frame starts its
 * execution, which streams out a head, chunks and an end. The requests map is the shared state: an
 * entry lives from its first frame until its answer ends or it is abandoned. After a wait the code
 * asks whether the line is still current, so that late results and errors of an ended connection
 * are dropped.
 */
import { Failure } from '#common/failure.ts'
import {
  frameBytes,
  MAX_OUTPUT,
  MAX_REQUESTS,
  piecesOf,
  type ReceivedFrame,
  type RequestFrame,
  UPLOAD_IDLE_MS,
  validRequest,
} from '#common/phone/frames.ts'
import { type HostAccess, Refusal, type RemoteCalls } from './contract.ts'
import type { Line } from './line.ts'

const JSON_TYPE = 'application/json'
const BY_KEY = '/rpc/by-key/'

type RelayRequest = RequestFrame & {
  chunks: Uint8Array[]
  received: number
  controller: AbortController
  /**
   * Set once the body is complete. Body frames that come later are then an error, while a cancel
   * is still accepted.
   */
  started: boolean
  uploadTimer: ReturnType<typeof setTimeout> | undefined
}

/**
 * Passes offset and length because the array may be a view of a larger buffer, whose other bytes
 * must not be sent.
 */
export const base64Of = (bytes: Uint8Array) =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')

/** The phone's HTTP requests over one connection: bodies are collected, answers streamed back. */
export function createRequests({
  line,
  harness,
  calls,
}: {
  line: Line
  harness: Pick<HostAccess, 'remoteRequest'>
  calls: RemoteCalls
}) {
  // Keyed by the id from the frame. Its size is what MAX_REQUESTS limits, so an entry that stayed
  // behind would take up a place.
  const requests = new Map<string, RelayRequest>()

  /** Forgets a request and its body. */
  function drop(request: RelayRequest) {
    clearTimeout(request.uploadTimer)
    request.chunks = []
    // The id may have been reused.
    if (requests.get(request.id) === request) requests.delete(request.id)
  }
  // The signal reaches the host through answerOf, and tells execute not to report the error that
  // follows.
  function abandon(request: RelayRequest) {
    drop(request)
    request.controller.abort()
  }

  // Sends a complete small answer of its own, so it fits only while no head has gone out for this
  // id.
  async function refuse(id: string, status: number, detail: string) {
    await line.send({ type: 'head', id, status, contentType: JSON_TYPE })
    await line.send({ type: 'chunk', id, data: base64Of(Buffer.from(JSON.stringify({ detail }))) })
    await line.send({ type: 'end', id })
  }

  // Restarts the idle time with each body frame. The limit therefore applies to the pause between
  // two frames and not to the whole upload.
  function watchUpload(request: RelayRequest) {
    clearTimeout(request.uploadTimer)
    request.uploadTimer = setTimeout(() => {
      if (!line.current()) return
      abandon(request)
      refuse(request.id, 408, '上传中断，请重试').catch(line.close)
    }, UPLOAD_IDLE_MS)
  }

  // Picks the handler by path. Any other path loses its first seven characters, so '/helper/jobs'
  // reaches the host as '/jobs'. An empty body is passed on as undefined.
  async function answerOf({ method, path, contentType, controller }: RelayRequest, body: Buffer<ArrayBuffer>) {
    if (path.startsWith(BY_KEY)) return jsonAnswer(await calls.byKey(path.slice(BY_KEY.length)))
    if (path === '/rpc') return jsonAnswer(await calls.rpc(body, line))
    return harness.remoteRequest({
      path: path.slice('/helper'.length),
      method,
      body: body.length ? body : undefined,
      contentType,
      signal: controller.signal,
    })
  }

  async function execute(request: RelayRequest) {
    const { id, controller } = request
    const body = Buffer.concat(request.chunks)
    // The joined copy is enough from here on, so the pieces needn't stay in memory while the
    // answer is produced.
    request.chunks = []
    let begun = false
    let answer: Response | undefined
    try {
      answer = await answerOf(request, body)
      if (!line.current()) return
      const contentLength = declaredLength(answer)
      // Checked before the head is sent, because a 413 can't be told any more once another status
      // is out.
      if (contentLength !== undefined && contentLength > MAX_OUTPUT) throw new Refusal(413, '电脑结果超过手机连接限制')
      const contentType = answer.headers.get('content-type') ?? 'application/octet-stream'
      await line.send({ type: 'head', id, status: answer.status, contentType, contentLength })
      begun = true
      let delivered = 0
      for await (const part of answer.body ?? []) {
        delivered += part.length
        // With a declared length of 10, the eleventh byte ends the answer with an error. Without
        // one, MAX_OUTPUT is the limit.
        if (delivered > (contentLength ?? MAX_OUTPUT)) throw new Failure('电脑结果超过声明长度')
        for (const piece of piecesOf(part)) await line.send({ type: 'chunk', id, data: base64Of(piece) })
      }
      // An unknown length counts as 0 here, so such an answer can't be found too short.
      if (delivered < (contentLength ?? 0)) throw new Failure('电脑结果不完整')
      await line.send({ type: 'end', id })
    } catch (error) {
      if (!line.current() || controller.signal.aborted) return
      // After the head only an error frame can report the failure. Before it, the phone gets a
      // proper status: that of the Refusal, or 502.
      const told = begun
        ? line.send({ type: 'error', id })
        : error instanceof Refusal
          ? refuse(id, error.status ?? 502, error.message)
          : refuse(id, 502, '电脑任务暂时无法确认，请查询原任务结果')
      // If this can't be sent either, the connection is lost and the phone notices by itself.
      await told.catch(() => {})
    } finally {
      // Stops the host from sending an answer that wasn't read to its end.
      answer?.body?.cancel().catch(() => {})
      drop(request)
    }
  }

  return {
    has: (id: string) => requests.has(id),
    count: () => requests.size,

    accept(frame: ReceivedFrame) {
      const announced = frame as unknown as RequestFrame
      // Checked before anything is stored, so a refused frame leaves no entry and no timer.
      if (requests.size >= MAX_REQUESTS || !line.isFree(frame.id) || !validRequest(announced))
        throw new Failure('连接请求无效')
      const request: RelayRequest = {
        ...announced,
        chunks: [],
        received: 0,
        controller: new AbortController(),
        started: false,
        uploadTimer: undefined,
      }
      requests.set(request.id, request)
      watchUpload(request)
    },

    /** The frames that follow a request's first one. */
    receive({ id, type, data }: ReceivedFrame) {
      const request = requests.get(id)
      // Frames for a request that was already dropped, for example after a timeout, are ignored.
      if (!request) return
      if (type === 'cancel') return abandon(request)
      if (type === 'body' && !request.started) {
        const bytes = frameBytes(data)
        request.received += bytes.length
        // Counted before the bytes are kept. With a size of 5, pieces of 3 and 2 bytes pass and
        // one more byte fails.
        if (request.received > request.size) throw new Failure('请求正文过大')
        request.chunks.push(bytes)
        watchUpload(request)
      } else if (type === 'body-end' && !request.started && request.received === request.size) {
        clearTimeout(request.uploadTimer)
        request.started = true
        void execute(request)
      } else throw new Failure('请求正文不完整')
    },

    stop() {
      // Iterates over a copy, since abandon deletes from the map.
      for (const request of [...requests.values()]) abandon(request)
    },
  }
}

const jsonAnswer = (value: unknown) =>
  new Response(JSON.stringify(value ?? null), { headers: { 'Content-Type': JSON_TYPE } })

/**
 * The answer's length, by which the phone detects truncation. Unknown for encoded answers, whose header counts the
 * encoded bytes.
 */
function declaredLength({ headers }: Response): number | undefined {
  const length = headers.get('content-length') ?? ''
  const isPlain = (headers.get('content-encoding') ?? 'identity').toLowerCase() === 'identity'
  return isPlain && /^(0|[1-9]\d*)$/.test(length) ? Number(length) : undefined
}
