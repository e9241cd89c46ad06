import { randomUUID } from 'node:crypto'
import { Failure } from '#common/failure.ts'
import { isOrdinary, type Persona, presets } from '#common/phone/calls.ts'
import { Refusal } from '../contract.ts'
import type { Host } from './host.ts'
import type { Launch } from './input.ts'
import type { LaunchRecord, Receipts, SharedSlot } from './receipts.ts'

const MOST_CANDIDATES = 20

/** The conversations of earlier requests that may be continued, the likeliest first. */
async function candidatesOf(host: Host, records: readonly LaunchRecord[], preset: string): Promise<string[]> {
  if (!records.length) return []
  const sessions = await host.sessions()
  const presetsById = new Map(
    sessions.filter(isOrdinary).map(session => [session.sessionId, session.projections?.values?.agentPreset]),
  )
  const listedWith = (wanted: string | undefined) =>
    records
      .filter(({ sessionId }) => presetsById.has(sessionId) && (presetsById.get(sessionId) ?? undefined) === wanted)
      .slice(0, MOST_CANDIDATES)
  return [...new Set([...listedWith(preset), ...listedWith(undefined)].map(({ sessionId }) => sessionId))]
}

/**
 * Finds the conversation for a request. Calls must be serialised, or two of them would create two shared conversations.
 */
export function createTargets({ host, receipts }: { host: Host; receipts: Receipts }) {
  const { records, shared } = receipts

  async function check(sessionId: string, persona: Persona, { ordinary }: { ordinary: boolean }) {
    if (ordinary) {
      const listed = (await host.sessions()).find(session => session.sessionId === sessionId)
      if (!listed || !isOrdinary(listed)) throw new Refusal(422, '请从最近对话中选择普通会话')
    }
    const found = await host.projections(sessionId)
    if (!found) throw new Refusal(422, '会话不存在，请从最近对话中选择')
    if (found.values.agentPreset !== presets[persona]) throw new Refusal(422, '请打开与该会话相同的帮手')
    return sessionId
  }

  /** The conversation that earlier requests went to, or else the id of a new one. */
  async function newSlot(persona: Persona, isArchived: (id: string) => boolean): Promise<SharedSlot> {
    const earlier = [...records.values()]
      .filter(record => record.created && !isArchived(record.sessionId) && (record.persona ?? persona) === persona)
      .sort((a, b) => b.createdAt - a.createdAt)
    for (const sessionId of await candidatesOf(host, earlier, presets[persona])) {
      const found = await host.projections(sessionId)
      if (found?.values.agentPreset === presets[persona]) return { sessionId, initialized: true }
    }
    return { sessionId: `morvia-shared-${persona}-${randomUUID().replaceAll('-', '')}`, initialized: false }
  }

  return async function targetOf({ persona, sessionId }: Launch): Promise<string> {
    const marks = await host.marks()
    const isArchived = (id: string) => marks?.archived.has(id) === true
    if (sessionId !== undefined) {
      if (isArchived(sessionId)) throw new Refusal(422, '此对话已从列表移除，请选择其它对话')
      return check(sessionId, persona, { ordinary: true })
    }

    let slot = shared.get(persona)
    const isGone = async ({ sessionId, initialized }: SharedSlot) =>
      isArchived(sessionId) || (initialized && !(await host.projections(sessionId)))
    if (slot && (await isGone(slot))) {
      shared.delete(persona)
      await receipts.save()
      slot = undefined
    }
    if (!slot) {
      slot = await newSlot(persona, isArchived)
      shared.set(persona, slot)
      // Stored before the creation: after a crash the same id is created again instead of a second conversation.
      await receipts.save()
    }
    if (slot.initialized) return check(slot.sessionId, persona, { ordinary: false })

    const preset = presets[persona]
    const made = await host.createSession(slot.sessionId, preset)
    if (made?.sessionId !== slot.sessionId || (made.agentPreset ?? preset) !== preset)
      throw new Failure('共享会话初始化未确认')
    slot.initialized = true
    await receipts.save()
    return slot.sessionId
  }
}
