/*
 * Checks when an authorised photo may be written into the draft of a failed work. The workspace is
 * two mocks, so the returned flag and the recorded `patchDraft` calls show the outcome.
 */
import { expect, test, vi } from 'vitest'
import type { CreationProject } from '#common/creation/projects.ts'
import { applyToWork } from './works-authorisation.tsx'

const photo = { id: 'photo', name: '店长', portrait_id: 'look', portrait_status: 'active' }
/**
 * Without a `jobId` it is an order whose fate is unknown, which blocks the change just as a newer
 * job does.
 */
const intent = (jobId?: string) => ({ key: 'key-00001', body: {}, jobId })
const project = (videoIntent?: unknown) =>
  ({
    id: 'p',
    draft: { form: { prompt: '词', refs: [{ id: 'photo', role: 'person' }] }, videoIntent },
  }) as unknown as CreationProject

test.each([
  ['the job that has failed', intent('failed'), true],
  ['none', undefined, true],
  ['a newer job', intent('newer'), false],
  ['an order whose answer was lost', intent(), false],
])(
  'a photo goes into a work that waits for %s only if no other order is lost by it',
  async (_, videoIntent, applied) => {
    const workspace = { patchDraft: vi.fn(), flush: vi.fn(async () => null) }
    expect(await applyToWork(project(videoIntent), { jobId: 'failed' }, photo, workspace)).toBe(applied)
    // Prompt and role stay; the reference gains only the two portrait fields.
    const form = {
      prompt: '词',
      refs: [{ id: 'photo', role: 'person', portrait_id: 'look', portrait_status: 'active' }],
    }
    expect(workspace.patchDraft.mock.calls).toEqual(
      applied ? [[{ form, videoIntent: null, generationFailure: null }, 'p']] : [],
    )
  },
)
