import { createServer, request as httpRequest, type RequestListener } from 'node:http'
import type { AddressInfo, LookupFunction } from 'node:net'
import { onTestFinished } from 'vitest'
import type { PublicNetwork } from './public-request.ts'

/**
 * An internet of the test's own: a server on this machine answers for every name, and is connected to only where the
 * look-up allows the connection. `connected` has the addresses that were to be reached.
 */
export async function pretendInternet(names: Record<string, string[]>, answer: RequestListener) {
  const server = createServer(answer).listen(0, '127.0.0.1')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  await new Promise(resolve => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  const connected: unknown[] = []
  const network = {
    resolve: async (host: string) => names[host] ?? [],
    request(url: URL, options: { lookup: LookupFunction }, ...rest: never[]) {
      const lookup: LookupFunction = (host, wanted, callback) =>
        options.lookup(host, wanted, (error, addresses) => {
          if (error) return callback(error, '')
          connected.push(addresses)
          callback(null, wanted.all ? [{ address: '127.0.0.1', family: 4 }] : '127.0.0.1', 4)
        })
      const { hostname, pathname } = url
      return httpRequest({ ...options, hostname, port, path: pathname, lookup, agent: undefined }, ...rest)
    },
  } as unknown as PublicNetwork
  return { network, connected }
}
