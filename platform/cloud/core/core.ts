import { join } from 'node:path'
import type { PlainRecord } from '#common/checks.ts'
import { createAccounts, createSignIns } from './accounts.ts'
import { createAssets } from './assets.ts'
import { createJobs } from './jobs.ts'
import { createLedger } from './ledger.ts'
import { type ConsoleOrder, createOrders, createPlatformTrouble, type DesktopOrder } from './orders.ts'
import { createProjects } from './projects.ts'
import { refusal, type Upgrade } from './route.ts'
import { createScriptedReplies } from './scripted-replies.ts'
import { createStore } from './store.ts'

/** How often things were really done since the start, however often they were asked for. */
export type Counts = {
  jobs: number
  assets: number
  charges: number
  refreshes: number
  acknowledgements: number
  /** The same jobs and charges by what they were for; what never happened has no entry. */
  jobsByKind: Record<string, number>
  chargesByKind: Record<string, number>
}

/** One request as it is remembered for whoever looks for trouble. Tokens and signatures are never in it. */
export type Seen = {
  at: number
  method: string
  path: string
  key: string | null
  range: string | null
  /** The JSON that a signed-in user sent, once it has been read. */
  body?: PlainRecord
}

export type CopySource = { title: string; text: string; version: number }

export type CoreOptions = {
  folder: string
  samples: string
  clock: () => number
  tokenSeconds: number
  testLoginKey: string | null
  onSms: (phone: string, code: string) => void
  visitors: boolean
}

/** What all path families share. Each keeps its own records in a table of `store`. */
export async function createCore(options: CoreOptions) {
  const { folder, samples, clock, onSms, testLoginKey } = options
  let { tokenSeconds } = options
  const counts: Counts = {
    jobs: 0,
    assets: 0,
    charges: 0,
    refreshes: 0,
    acknowledgements: 0,
    jobsByKind: {},
    chargesByKind: {},
  }
  const seen: Seen[] = []
  const store = createStore(folder)
  const accounts = createAccounts({ store, clock, counts, onSms, tokenSeconds: () => tokenSeconds })
  const signIns = createSignIns({ clock })
  const assets = await createAssets({ store, folder: join(folder, 'media'), samples, clock, counts })
  const jobs = createJobs({ store, clock, counts })
  const projects = createProjects({ store, assets, clock })
  /** Each answers whether the id was one of its own. A family adds a rule for records that can expire. */
  const expiry = [accounts.expire, signIns.expire, assets.expire]
  const scriptedReplies = createScriptedReplies()
  /** The console's own orders; its family carries them out. */
  const consoleOrders: { carryOut(order: ConsoleOrder): void } = { carryOut() {} }
  const platformTrouble = createPlatformTrouble()
  /** The same for the desktops that wait for their phones. */
  const desktopOrders: { carryOut(order: DesktopOrder): void } = { carryOut() {} }
  /** Who takes the connections to a path that become sockets. */
  const upgrades = new Map<string, Upgrade>()
  const orders = createOrders({
    atDesktop: order => desktopOrders.carryOut(order),
    platformTrouble,
    atConsole: order => consoleOrders.carryOut(order),
    jobs,
    scriptedReplies,
    expire(id) {
      if (!expiry.some(rule => rule(id))) throw refusal(404, 'Nothing has this id')
    },
    moveSignIn: signIns.move,
    setTokenLife(seconds) {
      tokenSeconds = seconds
    },
  })
  const ledger = createLedger({ store })
  /** What new copies can be made from, by `source_kind`. The family that keeps such texts adds its way to them. */
  const copySources = new Map<string, (owner: string, id: string) => CopySource | undefined>()
  return {
    clock,
    counts,
    seen,
    store,
    accounts,
    signIns,
    assets,
    jobs,
    projects,
    ledger,
    copySources,
    consoleOrders,
    desktopOrders,
    upgrades,
    platformTrouble,
    expiry,
    orders,
    scriptedReplies,
    testLoginKey,
    /** Where the sources lie. */
    root: join(samples, '../../..'),
    visitors: options.visitors,
    /** Files that anybody may fetch: see routes/releases.ts. */
    releases: join(folder, 'releases'),
  }
}

export type Core = Awaited<ReturnType<typeof createCore>>
