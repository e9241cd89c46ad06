import { join } from 'node:path'
import type { StoredPrompt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import { privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'

/** A conversation that was created here; times in milliseconds. */
export type MentorConversation = { id: string; title: string; createdAt: number; updatedAt: number }
/**
 * A question by its idempotency key, kept for ever: `id` is its conversation, `fingerprint` the hash of its request.
 */
export type MentorQuestion = StoredPrompt & { id: string; fingerprint: string }

type MentorIndex = { version: 1; sessions: MentorConversation[]; requests: Record<string, MentorQuestion> }

function parse(text: string): MentorIndex {
  const stored: unknown = JSON.parse(text)
  if (isRecord(stored)) refuseLater(stored.version, 1)
  if (!isRecord(stored) || stored.version !== 1 || !Array.isArray(stored.sessions) || !isRecord(stored.requests))
    throw new Error('Not an index')
  return stored as MentorIndex
}

/** A write-ahead log of an account's mentor conversations and questions: each is stored before a model is called. */
export async function openMentorIndex(home: string) {
  const file = storedFile(join(home, 'mentor-agent-index-v1.json'), {
    name: '导师对话目录',
    parse,
    copy: 'same',
    closed: '导师本地会话目录读取失败',
  })
  const { sessions, ...stored }: MentorIndex = (await file.read()) ?? { version: 1, sessions: [], requests: {} }
  // A map, because a key may be any word, `constructor` included.
  const requests = new Map(Object.entries(stored.requests))

  async function save(): Promise<void> {
    await privateFolder(home)
    await file.write(JSON.stringify({ version: 1, sessions, requests: Object.fromEntries(requests) }))
  }

  return {
    save,
    /** Sorted by the latest question, newest first. */
    conversations: () => sessions.toSorted((one, other) => other.updatedAt - one.updatedAt),
    conversation: (id: string) => sessions.find(each => each.id === id),
    async addConversation(conversation: MentorConversation): Promise<void> {
      sessions.push(conversation)
      await save()
    },
    question: (key: string) => requests.get(key),
    questionsOf: (id: string) => [...requests].filter(([, question]) => question.id === id),
    /** Stores a new question. If that fails, it must not be sent. */
    async addQuestion(key: string, question: MentorQuestion): Promise<MentorQuestion> {
      requests.set(key, question)
      await save().catch(error => {
        requests.delete(key)
        throw error
      })
      return question
    },
  }
}

export type MentorIndexStore = Awaited<ReturnType<typeof openMentorIndex>>
