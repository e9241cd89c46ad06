/*
 * Runs the agent host for one profile. `runProfile` turns the options into folders and a port;
 * `startHost` then builds the services, the web server and the socket, provides the services on
 * the root context, and only after that starts the store and mounts plugins, which may ask for any
 * of them. The services are joined by callbacks and by shared live objects such as the general
 * settings. A failed start and a shutdown go through the same `close`. The remaining exports
 * prepare a profile folder or give small helpers.
 */
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Context } from '#common/agent/context.ts'
import type { ApprovalPolicy, PermissionPreset } from '#common/agent/events.ts'
import { builtInName } from '#common/agent/names.ts'
import { pageModulesFile } from '#common/agent/wire.ts'
import { privateFolder, readTextIfExists, writeAtomic } from '#platform/node/index.ts'
import type {
  HostContext,
  HostEvents,
  HostPlugin,
  HostServices,
  ModelChoice,
  ProfileOptions,
  RunningProfile,
  Session,
} from './contract.ts'
import { createAgents } from './loop/agents.ts'
import { createTools } from './loop/tools.ts'
import { createSystemPrompt } from './loop/turn.ts'
import { createProviders } from './model/providers.ts'
import { base, builtIns, GENERAL, generalSettings, standard } from './profile/built-ins.ts'
import { createLoader, manifestFile } from './profile/loader.ts'
import { createPackages } from './profile/packages.ts'
import { createPresets } from './profile/presets.ts'
import { createCredentials, createSettings } from './profile/settings.ts'
import { sendPart, serveFile, servePage } from './server/files.ts'
import { ownMethods } from './server/own-methods.ts'
import { createRemoteMethods } from './server/remote-methods.ts'
import { createSocket } from './server/socket.ts'
import { createWebServer, plain } from './server/web-server.ts'
import { createSessionControl } from './session-control.ts'
import { createPageMemory } from './sessions/page-memory.ts'
import { createSessionStore, type LiveSession } from './sessions/store.ts'
import { createWorkspaces } from './sessions/workspaces.ts'

/** The runtime's entry module, which the host process loads from the runtime's folder. */

const ownFolder = dirname(fileURLToPath(import.meta.url))

function homeOf(environment: Readonly<Record<string, string | undefined>>): string {
  const home = environment.VAV_HOME
  if (!home) throw new Error('VAV_HOME names no folder')
  return home
}

/**
 * The pattern admits neither dots nor slashes, so the folder is always directly below `profiles`:
 * `..` throws instead of reaching `join`.
 */
const profileFolder = (home: string, name: string) => {
  if (!/^[a-z0-9-]+$/.test(name)) throw new Error(`${name} is no profile name`)
  return join(home, 'profiles', name)
}

/** Creates the folder of a profile with an empty manifest, unless it exists. */
export async function prepareProfile(name: string): Promise<{ dir: string }> {
  // The home comes from `process.env` here, but from the given `environment` in `runProfile`. Both
  // must name the same one for the host to find this folder.
  const dir = await privateFolder(profileFolder(homeOf(process.env), name))
  const manifest = join(dir, manifestFile)
  // Only null counts as absent; an existing manifest is left as it is, even when it is empty.
  if ((await readTextIfExists(manifest)) === null) {
    const empty = { name, private: true, dependencies: {}, vav: { profile: { bundles: [] } } }
    await writeAtomic(manifest, `${JSON.stringify(empty, null, 2)}\n`)
  }
  return { dir }
}

/**
 * A copy: changes to the result don't reach `process.env`.
 */
export const loadLayeredEnv = (): Record<string, string | undefined> => ({ ...process.env })

export function setApprovalPolicy(session: Session, policy: ApprovalPolicy): void {
  const live = session as LiveSession
  // The change is recorded as an event, and a policy that is already in force adds none.
  if (live.state.policy !== policy) live.append([{ type: 'approval/policy', data: { policy } }])
}

export function builtInPlugin(name: string): HostPlugin {
  const found = builtIns[builtInName(name) ?? '']
  if (!found) throw new Error(`The runtime has no ${name}`)
  return found
}

export async function runProfile({ environment, profile, patchFiles, args }: ProfileOptions) {
  const home = homeOf(environment)
  // Without the flag, `indexOf` gives -1 and this reads `args[0]`, so the `includes` check below
  // is needed: `['8080']` gives port 0, `['--port', '8080']` gives 8080. A missing or non-numeric
  // value after the flag gives 0 as well.
  const port = Number(args[args.indexOf('--port') + 1] ?? 0)
  return startHost({
    root: Context.root<HostServices, HostEvents>(),
    home,
    profile: profileFolder(home, profile),
    runtime: environment.MORVIA_HARNESS_RUNTIME ? join(environment.MORVIA_HARNESS_RUNTIME, 'vav') : ownFolder,
    environment,
    patchFiles,
    port: args.includes('--port') && Number.isInteger(port) ? port : 0,
  })
}

const report = (message: string, error?: unknown) => console.error(message, ...(error === undefined ? [] : [error]))

/**
 * A malformed escape such as `%zz` makes `decodeURIComponent` throw; null lets the request handler
 * answer 404 instead.
 */
const decoded = (path: string) => {
  try {
    return decodeURIComponent(path)
  } catch {
    return null
  }
}

/** Creates the host's services, mounts the profile and starts the server. */
async function startHost({
  root,
  home,
  profile,
  runtime,
  environment,
  patchFiles,
  port,
}: {
  root: HostContext
  home: string
  profile: string
  /** The folder with the page and the page modules of the built-in packages. */
  runtime: string
  environment: Readonly<Record<string, string | undefined>>
  patchFiles: readonly string[]
  port: number
}): Promise<RunningProfile> {
  // Conversations and credentials lie in the home folder, so its profiles share them. Settings and
  // packages belong to one profile.
  const kept = await privateFolder(join(home, 'conversations'))
  const [settings, workspaces, memory] = await Promise.all([
    createSettings(join(profile, 'settings.json')),
    createWorkspaces({ path: join(kept, 'list.json'), folder: join(home, 'workspace') }),
    createPageMemory(join(kept, 'page.json')),
  ])
  const credentials = createCredentials(join(home, 'credentials.json'))
  // This is the record that a settings update changes in place. Keep passing it on through
  // functions, as for the providers and the default permission: a field copied out here would stay
  // at its value from the start.
  const general = settings.open(GENERAL, generalSettings, undefined) as ModelChoice & { permission: PermissionPreset }

  const packages = createPackages({
    folder: join(profile, 'packages'),
    builtIns,
    builtInModules: join(runtime, 'modules'),
  })
  const presets = createPresets({ packages, settings })
  const presetsReady = presets.ready
  const loader = createLoader({ root, folder: profile, base, patchFiles, packages, settings, presetsReady, report })
  const providers = createProviders(() => general)
  const tools = createTools()
  const prompt = createSystemPrompt(root)
  const { inTurn } = providers.service(root)

  const store = createSessionStore({
    folder: join(kept, 'log'),
    workspaceOf: workspaces.pathOf,
    modelOf: providers.names,
    // The handlers are looked up at each creation, so those of plugins mounted later are called
    // too.
    created(session) {
      for (const handler of root.handlers('session/created', session.state.preset)) handler(session)
    },
    report,
  })
  const agents = createAgents({ root, parts: { tools, providers, prompt, inTurn }, model: providers.names, report })
  const control = createSessionControl({
    store,
    agents,
    presets,
    workspaces,
    limited: tools.limited,
    defaultPermission: () => general.permission,
    draftOf: memory.draft,
  })
  const remote = createRemoteMethods(
    ownMethods({
      control,
      agents,
      store,
      workspaces,
      memory,
      presets,
      tools,
      providers,
      settings: settings.service(root),
      credentials,
      loader,
    }),
  )

  const server = await createWebServer({
    port,
    async handle(request, response, url) {
      const path = url.pathname
      // Cuts off `/api/`, so `/api/greeter/say` is handled as `greeter/say`. A POST to any other
      // path falls through to the 405 below.
      if (request.method === 'POST' && path.startsWith('/api/')) return remote.handle(path.slice(5), request, response)
      if (request.method !== 'GET' && request.method !== 'HEAD') return plain(response, 405)
      if (path === `/${pageModulesFile}`)
        return sendPart(request, response, 'text/javascript; charset=utf-8', await loader.pageModules())
      // `/files/s1/a/b.txt` splits into an empty part, `files`, `s1` and the rest, which is joined
      // to `a/b.txt` again. Decoding comes after the split, so an escaped slash can't shift the
      // id.
      const [, folder, id, ...rest] = path.split('/')
      if (folder !== 'files') return servePage(join(runtime, 'page'), path, request, response)
      // An id that the store doesn't know is never loaded; it ends in the same 404 as a missing or
      // malformed path.
      const session = id && store.has(id) ? await store.load(id) : null
      const file = decoded(rest.join('/'))
      if (!session || !file) return plain(response, 404)
      return serveFile(session, file, request, response)
    },
  })
  const socket = createSocket({ root, server, store, agents, rowOf: control.row })

  // The store closes last, so it is still open while the agents, the connections and the plugins
  // end. An error from a plugin's disposal is only reported, so that the store is closed
  // nevertheless.
  async function close() {
    await agents.close()
    socket.close()
    await server.close()
    await root.dispose().catch(error => report('A plugin did not end', error))
    await store.close()
  }

  // A service is given as a function of the context that asks for it. The presets use that context
  // to tie a registration to its caller; the functions without a parameter give everyone the same.
  root.provide('tools', tools.service)
  root.provide('systemPrompt', prompt.service)
  root.provide('agentPresets', presets.service)
  root.provide('permissionPresets', () => control.permissions)
  root.provide('interactions', () => agents.interactions)
  root.provide('environment', () => ({ home, runtime, variables: environment }))
  root.provide('sessions', () => ({ list: store.list }))
  root.provide('agents', () => ({ list: agents.list, get: agents.get }))
  root.provide('sessionQuery', () => ({ readSession: control.readSession }))
  root.provide('sessionController', () => control.controller)
  root.provide('workspaceController', () => control.workspaceController)
  root.provide('workspaceRegistry', () => ({
    // Getters, so that a plugin that keeps the object sees the current pins and archive at each
    // read.
    get pinnedSessionIds() {
      return workspaces.pinned
    },
    get archivedSessionIds() {
      return workspaces.archived
    },
  }))
  root.provide('llm', providers.service)
  root.provide('settings', settings.service)
  root.provide('credentials', () => credentials)
  root.provide('loader', loader.service)
  root.provide('webServer', server.service)
  root.provide('connection', server.connection)
  root.provide('typert', remote.service)

  try {
    await workspaces.initializeDefault()
    // Closes the turns that the last end of the process cut off, before the first request.
    await store.start()
    // Needs `agentPresets` from above. It returns before the preset's plugins are mounted; a
    // failure there is held until `presets.ready` is awaited, which the loader receives as
    // `presetsReady`.
    root.use('agentPresets').register(standard)
    await loader.start()
  } catch (error) {
    // A failure while cleaning up is only reported, so the caller gets the error that stopped the
    // start.
    await close().catch(failure => report('The failed start left something behind', failure))
    throw error
  }

  let closing: Promise<void> | undefined
  return {
    ctx: root,
    shutdown(code) {
      // The first code stays: after `shutdown(0)`, a `shutdown(1)` leaves 0, since `??=` replaces
      // only null and undefined.
      process.exitCode ??= code
      // Repeated calls share one promise, so `close` runs once and each caller waits for the same
      // end.
      closing ??= close()
      return closing
    },
  }
}
