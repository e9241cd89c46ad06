import { join, resolve } from 'node:path'
import { isAmong, isRecord } from '#common/checks.ts'
import {
  type CompanionState,
  emptyCompanionState,
  isCompanionAction,
  isCompanionInput,
} from '#common/companion/state.ts'
import { Failure } from '#common/failure.ts'
import { markOf, privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'
import { changes } from './store/actions.ts'
import { whileLocked } from './store/lock.ts'

const lists = ['topics', 'batches', 'accounts', 'diagnoses', 'creationLinks'] as const
const isList = isAmong(lists)

const isState = (value: unknown): value is CompanionState =>
  isRecord(value) &&
  value.schema === 1 &&
  Number.isSafeInteger(value.revision) &&
  lists.every(name => Array.isArray(value[name]))

function parse(text: string): CompanionState {
  const state: unknown = JSON.parse(text)
  if (isRecord(state)) refuseLater(state.schema, 1)
  if (!isState(state)) throw new Failure('陪跑数据版本无效')
  return state
}

const comma = Buffer.from(',')
const rowBytes = new WeakMap<object, Buffer>()

/** The JSON of one row, as in the file. */
function bytesOf(row: object): Buffer {
  const known = rowBytes.get(row)
  if (known) return known
  const bytes = Buffer.from(JSON.stringify(row))
  rowBytes.set(row, bytes)
  return bytes
}

/** Serialises the state incrementally: the JSON of unchanged rows is cached. */
function contentOf(state: CompanionState): Buffer {
  const rest = Object.fromEntries(Object.entries(state).filter(([name]) => !isList(name)))
  const parts = lists.flatMap(name => [
    Buffer.from(`,"${name}":[`),
    ...state[name].flatMap(row => [comma, bytesOf(row)]).slice(1),
    Buffer.from(']'),
  ])
  return Buffer.concat([Buffer.from(JSON.stringify(rest).slice(0, -1)), ...parts, Buffer.from('}')])
}

/** Cache of the latest state: with thousands of topics, parsing takes longer than writing. */
let known: { file: string; mark: string | null; state: CompanionState } | undefined

/**
 * Stores the content calendar and the account diagnoses of one account. The main process and the agent host both write
 * the file, so every change holds a lock file from reading to renaming. States that were handed out are immutable.
 */
export function createCompanionStore(home: string) {
  const folder = resolve(home, 'ip-companion')
  const file = join(folder, 'state-v1.json')
  const closed = '陪跑数据读取失败，请保留原文件后重试'
  const stored = storedFile(file, { name: '内容日历', parse, copy: 'previous', closed })

  const locked = <T>(work: () => Promise<T>) =>
    whileLocked(join(folder, 'write.lock'), () => new Failure('陪跑数据正在保存，请稍后重试'), work)

  async function readState(alone?: typeof locked): Promise<CompanionState> {
    // The mark is taken before reading: a file that is replaced in between must not pass for the one that was read.
    const mark = await markOf(file).catch(cause => {
      throw new Failure(closed, { cause })
    })
    if (mark !== null && known?.file === file && known.mark === mark) return known.state
    const state = await stored.read(alone)
    if (!state) return emptyCompanionState()
    known = { file, mark, state }
    return state
  }

  return {
    /** Runs one action and returns the whole new state. */
    async execute(action: unknown, input: unknown = {}): Promise<CompanionState> {
      if (!isCompanionInput(input)) throw new Failure('陪跑请求无效')
      if (!isCompanionAction(action)) throw new Failure('不支持的陪跑操作')
      if (action === 'read') return readState(locked)
      await privateFolder(folder)
      return locked(async () => {
        const state = await readState()
        const { expectedRevision } = input
        if (expectedRevision !== undefined && expectedRevision !== state.revision)
          throw new Failure('内容已被更新，请刷新后再操作')
        const changed = { ...state, ...changes[action](state, input), revision: state.revision + 1 }
        const twice = changed.pending !== null && changed.pending !== state.pending
        await stored.write(contentOf(changed), { twice })
        // The state is saved; a missing mark only costs the cache.
        known = { file, mark: await markOf(file).catch(() => null), state: changed }
        return changed
      })
    },
  }
}
