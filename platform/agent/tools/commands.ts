/*
 * Runs shell commands for a conversation and hands their output back as text. A shell tool first
 * passes the access rules, then starts the command in its own process group, and either waits for
 * its end or registers it as a background job under the session. The jobs tool later finds it
 * there, so both sides share the per-session list. Whatever ends a command, the result is settled
 * once: the first ending counts, and waiters are released only after it is set.
 */
import type { ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { Failure } from '#common/failure.ts'
import { endGroup, startGroup } from '#platform/node/index.ts'
import { defineTool, type HostContext, type HostPlugin, type Session } from '../contract.ts'
import { createAccess } from './access/index.ts'
import { decodePart } from './text.ts'

/**
 * Long output keeps its first and last 20,000 bytes, and what lies between is dropped.
 */
const HEAD_BYTES = 20_000
const TAIL_BYTES = 20_000
/** With more output than this a command is stopped: it would never end. */
const MOST_PRINTED = 50 * 1024 * 1024
/**
 * The time a process group gets to end by itself before it is killed by force.
 */
const KILL_AFTER_MS = 1500
/** How long output is read after the exit: a process that the command left behind could keep the pipes open. */
const OPEN_OUTPUT_MS = 500

/**
 * How a command ended: 'exit' covers any exit code, also a failing one, and 'missing' a process
 * that reported an error such as a failed start.
 */
type Ending = 'exit' | 'stopped' | 'timeout' | 'flood' | 'missing'
type Running = {
  /** The output so far, without its middle when it is long. */
  output(): string
  /** Null while it runs. */
  readonly ending: { how: Ending; code: number | null } | null
  /**
   * Never rejects, and resolves only after `ending` is set, so waiters can read `ending` straight
   * away.
   */
  readonly ended: Promise<void>
  stop(how?: Ending): void
}

/** Environment variables that commands must not see. */
const SECRET = /key|token|secret|passw|credential|_cap$|^morvia_platform_/i

/** The environment of a command: without secrets, and with UTF-8 as Python's encoding. */
export const commandEnvironment = (): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !SECRET.test(name))),
  PYTHONIOENCODING: 'utf-8',
  PYTHONUTF8: '1',
})

/** Starts a command in its own process group, so that it can be ended together with its child processes. */
function startCommand([program, ...args]: readonly [string, ...string[]], cwd: string): Running {
  const head: Buffer[] = []
  let tail: Buffer[] = []
  let headBytes = 0
  let tailBytes = 0
  let printed = 0
  // The reason given by the first stop request. It outranks what the process reports later, so a
  // timeout isn't shown as a plain exit.
  let asked: Ending | null = null
  let ending: Running['ending'] = null
  let finish = () => {}
  const ended = new Promise<void>(resolve => {
    finish = resolve
  })
  const child: ChildProcess = startGroup(program, args, {
    cwd,
    env: commandEnvironment(),
    stdio: ['ignore', 'pipe', 'pipe'],
  })

  // Only the first call counts: a later abort can't overwrite 'timeout'. The result isn't settled
  // here but in `end`, once the process has gone. The timer is unreferenced, so it doesn't keep
  // the program running.
  function stop(how: Ending = 'stopped') {
    if (ending || asked) return
    asked = how
    endGroup(child)
    setTimeout(() => endGroup(child, { force: true }), KILL_AFTER_MS).unref()
  }

  // Takes stdout and stderr in order of arrival. The head fills first and the rest goes to the
  // tail: a first part of 25,000 bytes puts 20,000 into the head and 5,000 into the tail.
  function take(part: Buffer) {
    printed += part.length
    if (printed > MOST_PRINTED) return stop('flood')
    const room = HEAD_BYTES - headBytes
    if (room > 0) {
      head.push(part.subarray(0, room))
      headBytes += Math.min(room, part.length)
    }
    if (part.length <= room) return
    tail.push(part.subarray(Math.max(0, room)))
    tailBytes += part.length - Math.max(0, room)
    // The tail may grow to 80,000 bytes before it is cut to its last 20,000, so that buffers
    // aren't joined again for every part.
    if (tailBytes > 4 * TAIL_BYTES) {
      tail = [Buffer.concat(tail).subarray(-TAIL_BYTES)]
      tailBytes = TAIL_BYTES
    }
  }
  child.stdout?.on('data', take)
  child.stderr?.on('data', take)

  // Several events can report the same end; the first one settles it and the others return.
  const end = (how: Ending, code: number | null) => {
    if (ending) return
    ending = { how: asked ?? how, code }
    // Ends background processes that the command has left.
    endGroup(child)
    child.stdout?.destroy()
    child.stderr?.destroy()
    finish()
  }
  // After a failed start, 'exit' and 'close' may never come, and `ended` would stay pending
  // without this.
  child.on('error', () => end('missing', null))
  child.on('close', code => end('exit', code))
  // 'close' waits until the pipes are closed, which a process left in the background can delay.
  // Then this timer ends the wait.
  child.on('exit', code => setTimeout(() => end('exit', code), OPEN_OUTPUT_MS))

  return {
    output() {
      const rest = Buffer.concat(tail)
      // The sum falls short of `printed` once anything was dropped. With 60,000 bytes printed it
      // can still match, but the 40,000 after the head are too many, so the middle is left out
      // here.
      if (headBytes + rest.length === printed && rest.length <= TAIL_BYTES)
        return decodePart(Buffer.concat([...head, rest]))
      return `${decodePart(Buffer.concat(head))}\n…（中间省略）…\n${decodePart(rest.subarray(-TAIL_BYTES))}`
    },
    get ending() {
      return ending
    },
    ended,
    stop,
  }
}

type Job = { id: string; purpose: string; running: Running }

const jobs = new WeakMap<Session, Job[]>()

const jobsOf = (session: Session): readonly Job[] => jobs.get(session) ?? []

/** Registers a background command of a conversation. It is stopped with the plugin's context. */
function keepJob(ctx: HostContext, session: Session, purpose: string, running: Running): Job {
  // Ended jobs stay in the list, so their output remains readable and length + 1 never repeats a
  // number.
  const list = jobs.get(session) ?? []
  const job = { id: `job-${list.length + 1}`, purpose, running }
  jobs.set(session, [...list, job])
  const release = ctx.effect(
    () => async () => {
      running.stop()
      await running.ended
    },
    'background command',
  )
  // Gives up the cleanup once the command has ended. Should releasing run it, nothing happens:
  // `stop` returns at once and `ended` has resolved.
  void running.ended.then(release)
  return job
}

const USUAL_SECONDS = 120
const MOST_SECONDS = 600

type Shell = { tool: 'bash' | 'pwsh'; command(text: string): [string, ...string[]]; about: string }

const bash: Shell = {
  tool: 'bash',
  command: text => (existsSync('/bin/bash') ? ['/bin/bash', '-c', text] : ['/bin/sh', '-c', text]),
  about: '在工作文件夹中运行一条 shell 命令。',
}
const pwsh: Shell = {
  tool: 'pwsh',
  command: text => [
    'powershell.exe',
    ...['-NoLogo', '-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command'],
    `[Console]::OutputEncoding=[Text.Encoding]::UTF8; ${text}`,
  ],
  about: '在工作文件夹中运行一条 PowerShell 命令。',
}

/**
 * Joins the output with a note on the ending: output "x" with exit code 2 gives "x" and a line
 * naming code 2. Silent success gets a sentence of its own, so the text is never empty.
 */
function resultText({ output, ending }: Running, seconds: number): string {
  const text = output().trim()
  const { how, code } = ending ?? { how: 'exit', code: 0 }
  const ends: Record<typeof how, string> = {
    exit: code === 0 ? '' : `（退出码 ${code ?? '未知'}）`,
    stopped: '（已停止）',
    timeout: `（超过 ${seconds} 秒没有结束，已停止。确实需要更久时，用 background 在后台运行）`,
    flood: '（输出过多，已停止。请减少输出，或把结果写入文件）',
    missing: '（找不到运行它的程序）',
  }
  return [text, ends[how]].filter(Boolean).join('\n') || '（已完成，没有输出）'
}

const runner = (shell: Shell): HostPlugin => ({
  name: `tool-${shell.tool}`,
  inject: ['tools', 'skills', 'environment', 'permissionPresets', 'interactions'],
  apply(ctx) {
    const access = createAccess(ctx)
    type Arguments = { command: string; purpose: string; timeout_seconds?: number; background?: boolean }
    ctx.use('tools').register(
      defineTool<Arguments, string>({
        name: shell.tool,
        label: '运行命令',
        description: `${shell.about}能用 read、write、glob、grep 做到的事不要用命令。多数命令需要用户同意，purpose 会显示给用户。`,
        parameters: {
          command: { type: 'string', required: true, minLength: 1, maxLength: 20_000 },
          purpose: {
            type: 'string',
            required: true,
            minLength: 2,
            maxLength: 120,
            description: '用一句平常的中文告诉用户这条命令做什么，例如“把三张表合并成一张”',
          },
          timeout_seconds: { type: 'integer', minimum: 1, maximum: MOST_SECONDS, description: '默认 120' },
          background: { type: 'boolean', description: '在后台继续运行，之后用 jobs 查看' },
        },
        async execute({ command, purpose, timeout_seconds: seconds = USUAL_SECONDS, background = false }, exec) {
          await access.toRun(command, purpose, exec)
          // The conversation may have been aborted while permission was being settled.
          exec.signal.throwIfAborted()
          const running = startCommand(shell.command(command), exec.agent.session.workspace)
          // Returns before the abort listener and the timer are set, so neither an abort nor
          // `timeout_seconds` ends a background command.
          if (background) {
            const { id } = keepJob(ctx, exec.agent.session, purpose, running)
            return `已在后台运行，编号 ${id}。用 jobs 查看结果`
          }
          const stop = () => running.stop()
          exec.signal.addEventListener('abort', stop, { once: true })
          const timer = setTimeout(() => running.stop('timeout'), seconds * 1000)
          const end = async () => {
            stop()
            await running.ended
          }
          // If the plugin's context ends first, it stops the command and waits for its end.
          const off = ctx.effect(() => end, 'command')
          await running.ended
          off()
          clearTimeout(timer)
          exec.signal.removeEventListener('abort', stop)
          const text = resultText(running, seconds)
          // Every ending but exit code 0 becomes a failure, which still carries the output and the
          // note.
          if (running.ending?.how !== 'exit' || running.ending.code !== 0) throw new Failure(text)
          return text
        },
      }),
    )
  },
})

export const toolBash = runner(bash)
export const toolPwsh = runner(pwsh)

export const toolJobs: HostPlugin = {
  name: 'tool-jobs',
  inject: ['tools'],
  apply(ctx) {
    ctx.use('tools').register(
      defineTool<{ action: 'list' | 'output' | 'stop'; id?: string }, string>({
        name: 'jobs',
        label: '查看后台任务',
        description: '查看或停止在后台运行的命令。output 给出输出，stop 停止它。',
        parameters: {
          action: { type: 'string', required: true, enum: ['list', 'output', 'stop'] },
          id: { type: 'string', description: '编号，例如 job-1', maxLength: 20 },
        },
        async execute({ action, id }, { agent }) {
          const all = jobsOf(agent.session)
          const state = ({ ending }: Running) => (ending ? '已结束' : '运行中')
          if (action === 'list')
            return all.map(job => `${job.id}：${job.purpose}（${state(job.running)}）`).join('\n') || '没有后台任务'
          const job = all.find(entry => entry.id === id)
          if (!job) throw new Failure('没有这个后台任务，请先用 list 查看编号')
          if (action === 'stop') {
            job.running.stop()
            await job.running.ended
          }
          // The 0 is never shown: it belongs to the timeout note, and background commands have no
          // timeout.
          return job.running.ending ? resultText(job.running, 0) : `${job.running.output().trim()}\n（还在运行）`.trim()
        },
      }),
    )
  },
}
