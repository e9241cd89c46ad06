import { join } from 'node:path'
import type { PlainRecord } from '#common/checks.ts'
import { createAccounts, createSignIns } from './accounts.ts'
import { createAssets } from './assets.ts'
import { createJobs } from './jobs.ts'
import { createLedger } from './ledger.ts'
import { type ConsoleOrder, createOrders, createPlatformFaults, type DesktopOrder } from './orders.ts'
import { createProjects } from './projects.ts'
import { refusal, type Upgrade } from './route.ts'
import { createScriptedReplies } from './scripted-replies.ts'
import { createStore } from './store.ts'

/** How often things were really done since the start: repeated requests don't count. */
export type Counts = {
  jobs: number
  assets: number
  charges: number
  refreshes: number
  acknowledgements: number
  /** Jobs and charges by kind; kinds that never occurred have no entry. */
  jobsByKind: Record<string, number>
  chargesByKind: Record<string, number>
}

/** One entry of the request log. It never contains tokens or signatures. */
export type LoggedRequest = {
  at: number
  method: string
  path: string
  key: string | null
  range: string | null
  /** The JSON body of a signed-in user's request, without secrets. */
  body?: PlainRecord
}

export type CopySource = { title: string; text: string; version: number }

type CoreOptions = {
  folder: string
  samples: string
  clock: () => number
  tokenSeconds: number
  testLoginKey: string | null
  onSms: (phone: string, code: string) => void
  visitors: boolean
}

/** The services that all families of routes share. Each family keeps its records in tables of `store`. */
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
  const seen: LoggedRequest[] = []
  const store = createStore(folder)
  const accounts = createAccounts({ store, clock, counts, onSms, tokenSeconds: () => tokenSeconds })
  const signIns = createSignIns({ clock })
  const assets = await createAssets({ store, folder: join(folder, 'media'), samples, clock, counts })
  const jobs = createJobs({ store, clock, counts })
  const projects = createProjects({ store, assets, clock })
  /** Functions that expire a record by its id, each returning whether it has one. Families add their own. */
  const expiry = [accounts.expire, signIns.expire, assets.expire]
  const scriptedReplies = createScriptedReplies()
  /** Carries out orders for the console; set by its family. */
  const consoleOrders: { carryOut(order: ConsoleOrder): void } = { carryOut() {} }
  const platformFaults = createPlatformFaults()
  /** Carries out orders for desktops that wait for their phones; set by the phone's family. */
  const desktopOrders: { carryOut(order: DesktopOrder): void } = { carryOut() {} }
  /** Handlers of WebSocket upgrades, by path. */
  const upgrades = new Map<string, Upgrade>()
  const orders = createOrders({
    atDesktop: order => desktopOrders.carryOut(order),
    platformFaults,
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
  /** Look-ups of the texts that copies can be made from, by `source_kind`. Families with such texts add theirs. */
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
    platformFaults,
    expiry,
    orders,
    scriptedReplies,
    testLoginKey,
    /** The root folder of the program's sources. */
    root: join(samples, '../../..'),
    visitors: options.visitors,
    /** The folder of files that are public: see routes/releases.ts. */
    releases: join(folder, 'releases'),
  }
}

export type Core = Awaited<ReturnType<typeof createCore>>
