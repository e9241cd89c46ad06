import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import { type CloudRequest, cloudError } from '#common/cloud/exchange.ts'
import { createVideoWorkflowService, type VideoWorkflowOptions } from './index.ts'

export const id = (digit: string) => digit.repeat(32)
export const owner = id('a')

// biome-ignore lint/suspicious/noExplicitAny: every test reads other members
type Answer = any

/**
 * A service with a temporary account home and a fake cloud that answers by "METHOD path" or by path, without
 * idempotency keys. `order` answers every other keyed request; the rest is a 404.
 */
export async function setUp(answers: PlainRecord = {}, more: Partial<VideoWorkflowOptions> = {}) {
  const home = await mkdtemp(join(tmpdir(), 'flows-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  const account = { generation: 1, user: { id: owner } }
  const sent: CloudRequest[] = []
  const service = createVideoWorkflowService({
    snapshot: () => ({ ...account }),
    async request(request: CloudRequest) {
      sent.push(request)
      const path = request.path.replace(/morvia-flow-\w+/, '<key>')
      const answer = answers[`${request.method} ${path}`] ?? answers[path] ?? (request.idempotencyKey && answers.order)
      if (answer === undefined) return cloudError(404, '不存在')
      return typeof answer === 'function' ? answer(request) : answer
    },
    downloads: { save: async () => ({ path: '/saved', alreadySaved: false }) },
    ...more,
  })
  const context = { owner, home, workspace: home, sessionId: 'talk', signal: new AbortController().signal }
  const execute = (args: object, other: Partial<typeof context> = {}): Promise<Answer> =>
    service.execute(args, { ...context, ...other })

  const file = (flow: string) => join(home, 'video-workflows', `${flow}.json`)
  return {
    account,
    answers,
    execute,
    sent,
    posted: () => sent.filter(({ method, idempotencyKey }) => method === 'POST' && idempotencyKey),
    read: async (flow: string): Promise<Answer> => JSON.parse(await readFile(file(flow), 'utf8')),
    /** Restores the stored flow, as if the program had been killed. */
    write: (flow: string, value: unknown) => writeFile(file(flow), JSON.stringify(value)),
    /** Prepares a flow of these steps and returns its id. The steps are named after their types. */
    async prepared(...steps: [type: string, input: object, more?: object][]): Promise<string> {
      const named = steps.map(([type, input, other]) => ({ id: type, type, input, ...other }))
      const { flow_id, ...answer } = await execute({ action: 'prepare', steps: named })
      if (!flow_id) throw new Error(JSON.stringify(answer))
      return flow_id
    },
    run: (flow_id: string, other = {}) => execute({ action: 'run', flow_id }, other),
    status: (flow_id: string, other = {}) => execute({ action: 'status', flow_id }, other),
  }
}
