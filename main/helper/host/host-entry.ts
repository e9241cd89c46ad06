/*
 * Runs one account's agent host: it loads the runtime, starts the gateway, boots the application
 * and then answers requests from the main process over the channel. The service variables stay
 * undefined until the boot has filled them, so a request that comes too early gets an error as its
 * answer. A shutdown can arrive at any point of the boot, which is why both the normal and the
 * failing end of the boot check for it.
 */
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { validHostInput } from '#common/agent/article-request.ts'
import type { MainMessage } from '#common/agent/channel.ts'
import { valid as validMentorInput } from '#common/agent/mentor-policy.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import type { AgentRuntime, RunningProfile } from '#platform/agent/contract.ts'
import { onStoredDamage } from '#platform/node/stored-file.ts'
import { withReadableFailures } from '../../program/readable-failures.ts'
import { boot } from './boot.ts'
import { processChannel } from './channel.ts'
import { startPlatformGateway } from './gateway/index.ts'
import { createGrowthHostService, type GrowthHostService } from './growth/service.ts'
import { createMentorHostService, type MentorService } from './mentor.ts'
import { hasModelCredential } from './model-settings.ts'
import { installPermissionResume, type PermissionResume } from './permission-resume.ts'

// Entry point of the agent host process of one account: `host-entry.mjs <runtime folder> <overlay patch file>`.
const [runtimeRoot = '', overlay = ''] = process.argv.slice(2)
const home = process.env.VAV_HOME ?? ''
const channel = processChannel()
onStoredDamage(sentence => channel.send({ kind: 'damage', sentence }))

const runtime: AgentRuntime = await import(pathToFileURL(join(runtimeRoot, 'vav/runtime.mjs')).href)
const gateway = startPlatformGateway({ channel })

let application: RunningProfile | undefined
let resume: PermissionResume | undefined
let mentor: MentorService | undefined
let articles: GrowthHostService | undefined

let shutDown: Promise<void> | undefined
/**
 * Without an application nothing is remembered, so a later call can still shut down one that has
 * started since. Once there is a shutdown promise, every caller shares it.
 */
function shutApplicationDown() {
  shutDown ??= application?.shutdown(0)
  return shutDown
}

/**
 * Also serves as the flag by which the end of the boot sees that a stop has begun.
 */
let stopping: Promise<void> | undefined
/** Shuts everything down, once. Services that a running boot still starts are shut down at its end. */
function stop(): Promise<void> {
  // Permissions are parked first, while the application still runs. The channel closes last, and
  // the final catch keeps this promise from rejecting, so steps chained to it still run.
  stopping ??= (async () => {
    try {
      await resume?.park()
    } finally {
      ;(await gateway).close()
      await shutApplicationDown()
      channel.close()
    }
  })().catch(error => console.error('The host did not stop in order', error))
  return stopping
}

async function answer(kind: 'article-response' | 'mentor-response', requestId: number, work: () => Promise<unknown>) {
  // Both results become a plain object, so a failure is sent as a reply with `error` in place of
  // `value` and the requester isn't left waiting.
  const outcome = await withReadableFailures(work).then(
    value => ({ value }),
    error => ({ error: messageOf(error) }),
  )
  channel.send({ kind, requestId, ...outcome })
}

async function receive(message: MainMessage): Promise<void> {
  if (message.kind === 'shutdown') await stop()
  else if (message.kind === 'article' && isWhole(message.requestId, 1)) {
    await answer('article-response', message.requestId, async () => {
      // Thrown inside the work, so that it reaches the requester as an error response.
      if (!articles || !validHostInput(message.input)) throw new Error('文章服务尚未连接，请重试')
      return articles.execute(message.input)
    })
  } else if (message.kind === 'mentor' && isWhole(message.requestId, 1)) {
    await answer('mentor-response', message.requestId, async () => {
      if (!mentor || !validMentorInput(message.input) || !isRecord(message.input))
        throw new Error('导师请求无效或尚未就绪')
      const { operation, ...fields } = message.input
      return mentor.execute(String(operation), fields)
    })
  } else if (message.kind === 'credential' && Number.isSafeInteger(message.requestId)) {
    // `configured: false` means that the key is known to be missing; `error` means that this could
    // not be determined.
    const { requestId } = message
    const outcome = application
      ? await hasModelCredential(application.ctx).then(
          configured => ({ configured }),
          () => ({ error: true as const }),
        )
      : { error: true as const }
    channel.send({ kind: 'credential-response', requestId, ...outcome })
  }
}

// Registered before the boot, so a shutdown or a lost channel during it is noticed.
channel.onMessage(message => void receive(message))
channel.onLoss(() => void stop())
process.once('SIGTERM', () => void stop())
await gateway
// An unhandled rejection in one plugin must not end every conversation.
process.on('unhandledRejection', error => console.error('Unhandled', error))

try {
  const running = await boot({
    runtime,
    runtimeRoot,
    overlay,
    home,
    host: dirname(fileURLToPath(import.meta.url)),
    platform: process.platform,
    report: phase => channel.send({ kind: 'progress', phase }),
    // Stored from the callback, so a stop during the boot can already reach the application.
    started: started => {
      application = started
    },
  })
  const { ctx } = running
  // Answered here, because the runtime has no accounts of outside model platforms.
  channel.send({ kind: 'platform-session', session: null })
  mentor = createMentorHostService(ctx, home)
  articles = createGrowthHostService(ctx, home)
  resume = await installPermissionResume(ctx, home, runtime.setApprovalPolicy)
  // A stop that began earlier may have passed its application step while there was none, so that
  // step runs again here. No `ready` is sent in this case.
  if (stopping || !channel.connected) await stop().then(shutApplicationDown)
  else {
    const address = `http://127.0.0.1:${ctx.use('webServer').port}/`
    channel.send({ kind: 'ready', url: ctx.use('connection').authenticatedUrl(address) })
  }
} catch (error) {
  console.error(error)
  // Setting the code, rather than exiting at once, leaves time for the message and the shutdown.
  process.exitCode = 1
  // Closes the channel after the message is sent; the disconnect triggers the rest of the shutdown.
  channel.send({ kind: 'fatal' }, () => channel.close())
  if (stopping) await stop().then(shutApplicationDown)
}
