import { join } from 'node:path'
import type { GrowthHostAsk } from '#common/agent/article-request.ts'
import type { StoredPrompt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import { privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'
import { isAboutWording } from './requests.ts'

/** A request as it came, and how far it got. */
export type GrowthHostRecord = GrowthHostAsk &
  StoredPrompt & {
    fingerprint: string
    cancelRequested?: true
    /** Ended after too many refused answers. */
    validationStopped?: true
  }

type HostIndex = {
  version: 1
  sessions: Record<string, { createdAt: number }>
  requests: Record<string, GrowthHostRecord>
}

function parse(text: string): HostIndex {
  const stored: unknown = JSON.parse(text)
  if (isRecord(stored)) refuseLater(stored.version, 1)
  if (!isRecord(stored) || stored.version !== 1 || !isRecord(stored.sessions) || !isRecord(stored.requests))
    throw new Error('Not an index')
  return stored as HostIndex
}

/** The article conversations of an account and what they were asked: written before anything is asked of a model. */
export async function openHostIndex(home: string) {
  const file = storedFile(join(home, 'wechat-growth-host-v1.json'), {
    name: '文章任务目录',
    parse,
    copy: 'same',
    closed: '文章任务目录无法读取',
  })
  const index: HostIndex = (await file.read()) ?? { version: 1, sessions: {}, requests: {} }
  const { sessions, requests } = index
  const latest = new Map(Object.values(requests).map(record => [record.sessionId, record]))

  async function save(): Promise<void> {
    await privateFolder(home)
    await file.write(JSON.stringify(index))
  }

  return {
    save,
    hasSession: (id: string) => Object.hasOwn(sessions, id),
    async addSession(id: string): Promise<void> {
      sessions[id] = { createdAt: Date.now() }
      await save()
    },

    request: (key: string) => (Object.hasOwn(requests, key) ? requests[key] : undefined),
    requestsOf: (sessionId: string) => Object.values(requests).filter(record => record.sessionId === sessionId),
    /** What a conversation was asked for last. */
    latestOf: (sessionId: string) => latest.get(sessionId),
    /** Keeps a new request. One that can't be written was never asked for. */
    async addRequest(record: GrowthHostRecord): Promise<void> {
      requests[record.key] = record
      await save().catch(error => {
        delete requests[record.key]
        throw error
      })
      latest.set(record.sessionId, record)
    },
    /**
     * Saves a request that has ended, without its order: nobody reads that again, and the whole file is written at every
     * step of every article. That it was about the wording still counts.
     */
    async close(record: GrowthHostRecord): Promise<void> {
      const { expression: _, expressionSource, previous, ...spec } = record.resultSpec ?? {}
      const resultSpec = {
        ...spec,
        ...(isAboutWording(record.resultSpec) && { expressionSource: { title: '', blocks: [] } }),
      }
      Object.assign(record, { instruction: '', context: '', ...(record.resultSpec && { resultSpec }) })
      await save()
    },
  }
}

export type HostIndexStore = Awaited<ReturnType<typeof openHostIndex>>
