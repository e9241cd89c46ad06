import { isRecord, type PlainRecord } from '#common/checks.ts'
import { codeOf } from '#common/failure.ts'
import { replaceReferences } from '#common/workflow-steps/references.ts'
import { MOST_STEPS, rowOf, type StepType } from '#common/workflow-steps/table.ts'
import {
  assetViews,
  createLedger,
  inputRules,
  type JobView,
  jobViews,
  type LedgerEntry,
  type MediaCall,
  membersOf,
  type PublicError,
  TOO_LARGE,
  ToolFailure,
} from '../media/frame/index.ts'

export type StepState = 'ready' | 'submitting' | 'submitted' | 'succeeded' | 'failed' | 'rejected' | 'unknown'

/**
 * The frozen request of a step, which never sends another one. Its route comes from the steps' table, with the ids
 * filled in.
 */
export type FrozenRequest = { method: 'GET' | 'POST'; route: string; body: PlainRecord }

export type FlowStep = {
  id: string
  type: StepType
  input: PlainRecord
  /** The ids of the earlier steps that the input refers to. */
  depends: string[]
  key: string
  state: StepState
  project_id?: string | null
  /** The project may not exist yet. Creating it again under the same id is idempotent. */
  creating_project?: true
  job?: JobView
  output?: PlainRecord
  error?: PublicError
} & Partial<FrozenRequest>

/** The changes that an answer makes to its step. A definite outcome clears an `error` about an unknown one. */
export type StepChange = Partial<Pick<FlowStep, 'state' | 'job' | 'output' | 'error'>>

export type Flow = LedgerEntry & { name: string; created_at: number; steps: FlowStep[] }

export const rules = inputRules({ record: '视频流程参数无效', id: '素材或任务编号无效' })

export const PROVIDER_UNKNOWN: PublicError = {
  code: 'PROVIDER_SUBMISSION_UNKNOWN',
  message: '供应商回执尚未确定，请查询原流程，勿重新生成',
}

export const jobView = jobViews({
  id: rules.id,
  result: ['duration', 'segments'],
  progress: progress => membersOf(progress, ['stage', 'percent']),
  error: code =>
    code === PROVIDER_UNKNOWN.code
      ? { error: PROVIDER_UNKNOWN.message, error_code: PROVIDER_UNKNOWN.code }
      : { error: '生成任务未成功，请核对原任务' },
})

export const assetView = assetViews(rules, [
  ...['kind', 'name', 'size', 'duration', 'width', 'height'],
  ...['has_audio', 'camera_mode', 'expires_at', 'created_at', 'format'],
])

/** The flows of an account, each accessible only from the conversation that prepared it. */
export const flowLedger = createLedger<Flow>({
  name: '视频流程',
  folder: 'video-workflows',
  isWhole: ({ steps }) => Array.isArray(steps) && steps.length <= MOST_STEPS && steps.every(isRecord),
  missing: () => new ToolFailure('流程不存在或无法读取', 'FLOW_NOT_FOUND'),
  foreign: () => new ToolFailure('此流程不属于当前账号和对话', 'FLOW_SCOPE_MISMATCH'),
})

/** The context of one call on one flow. */
export type Work = { call: MediaCall; flow: Flow; save(): Promise<void> }

export const openWork = (call: MediaCall, flow: Flow): Work => ({
  call,
  flow,
  async save() {
    try {
      await flowLedger.save(call.context, flow)
    } catch (error) {
      if (codeOf(error) !== TOO_LARGE) throw error
      throw new ToolFailure('流程内容已达上限；请取回已有成果，其余步骤另建流程', TOO_LARGE)
    }
  },
})

export const hasSucceeded = (flow: Flow, id: string) =>
  flow.steps.some(step => step.id === id && step.state === 'succeeded')

/** Resolves the references in a step's input to the results of earlier steps. */
export function resolve({ steps }: Flow, { type, input }: FlowStep): PlainRecord {
  const resolved = replaceReferences(input, (id, key) => {
    const from = steps.find(step => step.id === id)
    if (from?.state !== 'succeeded') throw new ToolFailure('前置步骤尚未完成', 'DEPENDENCY_PENDING')
    const value = from.output?.[key] ?? null
    if (value === null) throw new ToolFailure('前置步骤未返回所需成果', 'DEPENDENCY_MISSING')
    return value
  })
  return rules.record(resolved, rowOf(type).fields)
}

const unsettled: readonly StepState[] = ['unknown', 'submitting']
const unsuccessful: readonly StepState[] = ['failed', 'rejected']

/** Whether the flow is blocked: nothing is submitted while an outcome is unknown or a step has failed. */
export const isBlocked = ({ steps }: Flow) =>
  steps.some(({ state }) => unsettled.includes(state) || unsuccessful.includes(state))

function stateOf({ steps }: Flow) {
  if (steps.every(({ state }) => state === 'succeeded')) return 'succeeded'
  if (steps.some(({ state }) => unsuccessful.includes(state))) return 'blocked'
  return steps.some(({ state }) => state === 'unknown') ? 'awaiting_receipt' : 'running'
}

function nextAction(flow: Flow) {
  if (stateOf(flow) === 'succeeded') return 'result'
  const canGo = flow.steps.some(
    ({ state, depends }) => state === 'ready' && depends.every(id => hasSucceeded(flow, id)),
  )
  return !isBlocked(flow) && canGo ? 'run' : 'status'
}

/** A flow as the agent gets it, without idempotency keys and requests. */
export const flowView = (flow: Flow) => ({
  flow_id: flow.id,
  name: flow.name,
  state: stateOf(flow),
  steps: flow.steps.map(({ id, type, state, job = null, project_id = null, output = null, error }) => ({
    id,
    type,
    state,
    job,
    project_id,
    output,
    ...(error && { error }),
  })),
  next_action: nextAction(flow),
})

/** The step's path, and the members of its input that aren't part of the path. */
export function addressOf(
  type: StepType,
  input: PlainRecord,
): Pick<FrozenRequest, 'method' | 'route'> & { rest: PlainRecord } {
  const { request } = rowOf(type)
  const rest = { ...input }
  const route = request.slice(request.indexOf('/')).replace(/<(\w+)>/g, (_, field: string) => {
    delete rest[field]
    return rules.id(input[field])
  })
  return { method: request.startsWith('GET') ? 'GET' : 'POST', route, rest }
}
