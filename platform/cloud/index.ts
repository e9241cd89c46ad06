import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type LoginReceipt, phoneNumber } from './core/accounts.ts'
import { type Counts, createCore, type LoggedRequest } from './core/core.ts'
import type { ActiveOrder, Order } from './core/orders.ts'
import { listen } from './core/server.ts'
import { allRoutes } from './routes/index.ts'

export type { ActiveOrder, Counts, LoggedRequest, LoginReceipt, Order }

export type LocalCloudOptions = {
  /** The folder for accounts, records and media, which survive a restart. */
  folder: string
  /** 0 or absent: any free port. */
  port?: number
  /** Milliseconds since 1970, for tokens, links and jobs. */
  clock?: () => number
  /** Receives the codes that a real cloud would send by text message. */
  onSms?: (phone: string, code: string) => void
  /** How long access tokens live; an hour if absent. */
  tokenSeconds?: number
  /** The one key that may sign in without a code. */
  testLoginKey?: string
  /** The folder of the sample results, for a program that was bundled away from it. */
  samples?: string
  /** Simulates customers: one writes about once a minute while the console's inbox is open. */
  visitors?: boolean
}

/** A cloud service on this machine that stands in for the real one. It can simulate faults on order. */
export type LocalCloud = {
  /** The value for `DOVREL_API_ORIGIN`. */
  origin: string
  /** Simulates a fault, or what a phone, platform or customer does. */
  order(order: Order): ActiveOrder
  /** How often things were really done since the start: repeated requests don't count. */
  counts: Readonly<Counts>
  /** The log of the last requests, oldest first. */
  requests: readonly Readonly<LoggedRequest>[]
  /** The folder of published files, served below `<origin>/downloads/`. */
  releases: string
  /** Signs in by phone number, without a code. */
  signIn(phone: string): LoginReceipt
  close(): Promise<void>
}

export async function createLocalCloud(options: LocalCloudOptions): Promise<LocalCloud> {
  const {
    folder,
    port = 0,
    clock = Date.now,
    onSms = () => {},
    tokenSeconds = 3600,
    testLoginKey = null,
    visitors = false,
  } = options
  const samples = options.samples ?? fileURLToPath(new URL('./samples', import.meta.url))
  const core = await createCore({ folder, samples, clock, tokenSeconds, testLoginKey, onSms, visitors })
  const routes = allRoutes.flatMap(family => family(core))
  const { origin, close } = await listen({ core, routes, incoming: join(folder, 'incoming'), port })
  return {
    origin,
    order: core.orders.give,
    counts: core.counts,
    requests: core.seen,
    releases: core.releases,
    signIn: phone => core.accounts.signIn(phoneNumber(phone)),
    close: async () => void (await Promise.all([close(), core.jobs.close()])),
  }
}
