/*
 * Keeps one partition per name and finds, for the host of a request, what should answer it. A
 * partition is made when its name is first asked for, but its addresses wait until they are used,
 * since they need labels from the user-data folder. site tries the blank page first, then the
 * layer's own addresses, then the partitions, and gives null when none has the host.
 */
import { type Browsers, profileOf } from '../browser/browsers.ts'
import { type Addresses, createAddresses } from '../serving/addresses.ts'
import type { Handler, Site } from '../serving/server.ts'
import { isBlankHost, serveBlank } from '../windows/blank.ts'
import { createLabels } from './labels.ts'
import { createPartition, type Partition } from './partition.ts'

/** All partitions by name, and which of them a request's host belongs to. */
export function createPartitions(options: {
  userData: () => string
  schemes: readonly string[]
  browsers: () => Browsers
  /** The layer's own page is served under addresses that no partition has. */
  ownHandler: Handler
}) {
  const partitions = new Map<string, Partition>()
  let labels: ReturnType<typeof createLabels> | null = null

  // There are two levels here: labels is shared by all callers, so one secret serves them, while
  // addresses belongs to this one call of once.
  function once(create: (labelOf: ReturnType<typeof createLabels>) => Addresses) {
    let addresses: Addresses | null = null
    return () => {
      labels ??= createLabels(options.userData())
      addresses ??= create(labels)
      return addresses
    }
  }
  const ownAddresses = once(labelOf => createAddresses(labelOf('~own'), ['file']))

  return {
    ownAddresses,
    partition(name = ''): Partition {
      // The same name must give the same object, or rules and handlers set earlier would be lost.
      const known = partitions.get(name)
      if (known) return known
      const created: Partition = createPartition({
        name,
        addresses: once(labelOf => {
          // The handler is looked up at each call, so a scheme that is registered later counts
          // from then on.
          const isServed = (scheme: string) => created.handler(scheme) !== null
          return createAddresses(labelOf(name, profileOf(name)), options.schemes, isServed)
        }),
        home: () => options.browsers().of(name),
        runningHome: () => options.browsers().running(name),
        restOffscreen: () => options.browsers().restOffscreen(),
      })
      partitions.set(name, created)
      return created
    },
    site(host: string): Site | null {
      const plain = { headers: () => ({}), toBrowser: (url: string) => url }
      if (isBlankHost(host)) return { ...plain, prefix: `http://${host}`, isPublic: true, handler: serveBlank }
      const own = ownAddresses().host(host)
      if (own) return { ...plain, prefix: own.prefix, handler: options.ownHandler }
      for (const { addresses, handler, headersFor } of partitions.values()) {
        const found = addresses.host(host)
        const { toBrowser } = addresses
        if (found) return { prefix: found.prefix, handler: handler(found.scheme), headers: headersFor, toBrowser }
      }
      return null
    },
  }
}
