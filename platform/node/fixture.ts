import { createServer, request as httpRequest, type RequestListener } from 'node:http'
import type { AddressInfo, LookupFunction } from 'node:net'
import { onTestFinished } from 'vitest'
import type { PublicNetwork } from './public-request.ts'

/**
 * A fake internet: a local server answers for all host names, but only when the look-up under test resolves them.
 * `connected` lists the IP addresses that the connections would have gone to.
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
