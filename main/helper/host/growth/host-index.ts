import { join } from 'node:path'
import type { GrowthHostAsk } from '#common/agent/article-request.ts'
import type { StoredPrompt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import { privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'
import { isAboutWording } from './requests.ts'

/** A request and its progress. */
export type GrowthHostRecord = GrowthHostAsk &
  StoredPrompt & {
    fingerprint: string
    cancelRequested?: true
    /** Ended because too many answers were refused. */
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

/** A write-ahead log of an account's article conversations and requests: each is stored before a model is called. */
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
    /** The latest request of a conversation. */
    latestOf: (sessionId: string) => latest.get(sessionId),
    /** Stores a new request. If that fails, it must not be sent. */
    async addRequest(record: GrowthHostRecord): Promise<void> {
      requests[record.key] = record
      await save().catch(error => {
        delete requests[record.key]
        throw error
      })
      latest.set(record.sessionId, record)
    },
    /**
     * Saves an ended request without its material, which is never read again: the whole file is rewritten at every step
     * of every article. Whether it was about the wording is kept.
     */
    async close(record: GrowthHostRecord): Promise<void> {
      const { expression: _, expressionSource, article, previous, requestUrls, ...spec } = record.resultSpec ?? {}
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
