import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type LoginReceipt, phoneNumber } from './core/accounts.ts'
import { type Counts, createCore, type Seen } from './core/core.ts'
import type { Order, Standing } from './core/orders.ts'
import { listen } from './core/server.ts'
import { families } from './routes/index.ts'

export type { Counts, LoginReceipt, Order, Seen, Standing }

export type LocalCloudOptions = {
  /** Accounts, records and media live here and survive a restart. */
  folder: string
  /** 0 or absent: any free port. */
  port?: number
  /** Milliseconds since 1970. Tokens, links and jobs follow it. */
  clock?: () => number
  /** Gets the code that a real cloud would send to the phone. */
  onSms?: (phone: string, code: string) => void
  /** How long access tokens live; an hour if absent. */
  tokenSeconds?: number
  /** The one key that may sign in without a code. */
  testLoginKey?: string
  /** The folder of the sample results, for a program that was bundled away from it. */
  samples?: string
  /** About once a minute a customer writes by itself, as long as somebody looks at the console's inbox. */
  visitors?: boolean
}

/** A cloud service on this machine, in place of the real one: the whole program runs against it, and trouble can be ordered. */
export type LocalCloud = {
  /** What `DOVREL_API_ORIGIN` must name. */
  origin: string
  /** Orders trouble, or moves on what would happen elsewhere. */
  order(order: Order): Standing
  /** How often things were really done since the start. */
  counts: Readonly<Counts>
  /** The last requests, oldest first. */
  requests: readonly Readonly<Seen>[]
  /** The folder of published files: what lies in it is served below `<origin>/downloads/`. */
  releases: string
  /** Signs a number in without the detour by text message. */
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
  const routes = families.flatMap(family => family(core))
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
