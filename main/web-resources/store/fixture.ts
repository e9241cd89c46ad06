/*
 * Builds the surroundings of a store test: a temporary home with the built-in files, a local HTTP
 * server as the feed, and a store set up for both. What publish puts into the map of served files
 * is what the server answers with, and each request is recorded, so that a test can check what was
 * downloaded. Everything is registered for removal with onTestFinished, so these functions must be
 * called while a test runs.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { encodeManifest, sha, type WebRelease } from '../contract.ts'
import { manifestOf, testContract } from '../fixture.ts'
import { createResourceStore, type StoreDependencies, type StoreOptions } from '../store.ts'

/**
 * The text of each file by its path in the release.
 */
export type Files = Record<string, string>

const entriesOf = (files: Files) => Object.entries(files).map(([path, text]) => ({ path, bytes: Buffer.from(text) }))

/** A local server that is closed at the end of the test. */
export async function serving(answer: RequestListener): Promise<string> {
  // Port 0 lets the system choose a free one, so that tests can run side by side.
  const server = createServer(answer).listen(0, '127.0.0.1')
  // The address, and with it the port, is known only once the server listens.
  await new Promise(resolve => server.once('listening', resolve))
  onTestFinished(() => {
    // Connections that the client keeps alive would otherwise delay the close.
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
}

/** A feed with its files, and a store whose built-in interface has the files `builtin`. */
export async function setUp(builtin: Files = { 'index.html': 'builtin', 'shared.js': 'shared' }) {
  const home = await mkdtemp(join(tmpdir(), 'resources-'))
  onTestFinished(() => rm(home, { recursive: true, force: true }))
  for (const { path, bytes } of entriesOf(builtin)) {
    await mkdir(dirname(join(home, 'ui', path)), { recursive: true })
    await writeFile(join(home, 'ui', path), bytes)
  }

  const served = new Map<string, Uint8Array>()
  const asked: string[] = []
  const base = await serving((request, response) => {
    // Without the leading slash, the path equals a key of the served files, such as "current".
    const path = (request.url ?? '').slice(1)
    asked.push(path)
    const bytes = served.get(path)
    // An unknown path gets an empty 404, but it has been recorded as well.
    response.writeHead(bytes ? 200 : 404, { 'Content-Length': bytes?.length ?? 0 }).end(bytes)
  })
  const archive = { url: `${base}r.zip`, bytes: 1, sha256: sha(Buffer.alloc(0)) }
  const options: StoreOptions = {
    root: join(home, 'web-resources'),
    builtinRoot: join(home, 'ui'),
    builtinEnvelope: encodeManifest(manifestOf(entriesOf(builtin), { revision: 'builtin', archive })),
    config: { ...testContract, artifactBase: base, allowLoopback: true },
  }
  // Later options win, so a test can replace the clock, the key or the configuration. All stores
  // opened here share one folder.
  const open = (more: StoreDependencies & Partial<StoreOptions> = {}) => createResourceStore({ ...options, ...more })

  return {
    store: open(),
    /** Opens the store anew, as after a restart. */
    open,
    config: options.config,
    root: options.root,
    epoch: join(options.root, 'epoch-1'),
    feed: `${base}current`,
    served,
    /** The requests since the last call. */
    asked: () => asked.splice(0),
    /** Publishes a release of single files. Its revision is "r" and the sequence. */
    publish(sequence: number, files: Files, change: Partial<WebRelease> = {}) {
      const entries = entriesOf(files)
      // Files with the same text share one key. Objects of earlier releases stay available.
      for (const { bytes } of entries) served.set(`objects/${sha(bytes)}.blob`, bytes)
      // The change comes last, so it can override even the revision and the files.
      const release = manifestOf(entries, { revision: `r${sequence}`, sequence, archive, ...change })
      // Replaces the former release: the feed offers one at a time.
      served.set('current', encodeManifest(release))
      return release
    },
  }
}
