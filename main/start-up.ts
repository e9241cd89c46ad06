import { hostname } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { AccountSnapshot } from '#common/account.ts'
import { bridgeEvents } from '#common/bridge/events.ts'
import { codeOf } from '#common/failure.ts'
import { product } from '#common/product.ts'
import { pause } from '#common/waiting.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { type AccountSession, createAuth } from './account/session.ts'
import { readTestLoginKey } from './account/test-login-key.ts'
import { encryptedVault, processVault } from './account/vaults.ts'
import { windowsCredentialProtection } from './account/windows-protection.ts'
import { accountChannels } from './channels/account.ts'
import { cloudChannels } from './channels/cloud.ts'
import { fileChannels } from './channels/files.ts'
import { registerChannels } from './channels/guard.ts'
import { registerHelperViewChannels } from './channels/helper-view.ts'
import { programChannels } from './channels/program.ts'
import { createCloudClient } from './cloud/index.ts'
import { specialDataFolder } from './data-folder.ts'
import { createShutdown } from './drain.ts'
import { renderProductCard } from './neighbours/generation.ts'
import { createDesktopRelay, type DesktopRelay } from './neighbours/relay.ts'
import { acknowledge, receiveHandoff } from './neighbours/update-handover.ts'
import { contentSecurityPolicy } from './page-policy.ts'
import { allowRendererFullscreen, downloadHosts, withoutFragment } from './policy.ts'
import { createServices } from './services.ts'
import { createUpdatePreparation } from './update-preparation.ts'
import { createWebLoader, type WebLoader, type WebSettings } from './web-resources/loader.ts'
import { createMainWindow } from './window/main-window.ts'

/** What ships with the program. */
export type ProgramFiles = {
  manifest: { productName: string; version: string; testLoginPackage: boolean }
  webSettings: WebSettings
  /** The folder of the built-in interface, with its index.html. */
  interfaceRoot: string
  bridge: string
  icon: string
}

export type Program = { shell: DesktopShell; files: ProgramFiles; process: NodeJS.Process }

const RESTORE_MS = 30_000
const RESTORE_PAUSE_MS = 2_000

/** Runs the program for the rest of the process's life. Whatever fails on the way ends it. */
export async function startProgram(program: Program): Promise<void> {
  try {
    await start(program)
  } catch (error) {
    console.error('客户端启动失败')
    if (program.process.env.DOVREL_DEVELOPMENT === '1') console.error(error)
    await program.shell.exit(1)
  }
}

async function start({ shell, files, process }: Program): Promise<void> {
  const { argv, env, platform } = process
  if (argv.includes('--morvia-render-card')) return renderProductCard()

  const { productName, version, testLoginPackage } = files.manifest
  const cloud = createCloudClient({ environment: env, shellFetch: shell.fetch })
  const remoteInterface = files.webSettings.enabled === true
  if (remoteInterface) shell.declareScheme(product.scheme)
  const allowedHosts = downloadHosts(env.DOVREL_MEDIA_HOSTS, cloud.settings)

  shell.describe({ name: platform === 'darwin' ? product.legacyMacName : productName })
  // The lock belongs to the ordinary folder, so that launches with another one still compete for it.
  shell.setUserData(join(shell.folders.appData, product.userDataFolder))
  if (!(await shell.single(() => mainWindow.bringForward()))) return shell.exit(0)

  const special = specialDataFolder({ argv, env, testPackage: testLoginPackage, userId: process.getuid?.() })
  if (special) shell.setUserData(special)
  const { userData } = shell.folders
  const shellReady = shell.ready()
  // Awaited below; until then its failure must not end the process by itself.
  shellReady.catch(() => {})
  const handoff = await receiveHandoff(version, { argv, input: process.stdin })
  if (handoff && handoff.userData !== userData) throw new Error('更新数据目录不符')

  let session: AccountSession | null = null
  let relay: DesktopRelay | null = null
  let loader: WebLoader | null = null
  const window = () => mainWindow.current()
  const snapshot = () => session?.snapshot() ?? null

  const entryAddress = pathToFileURL(join(files.interfaceRoot, 'index.html')).href
  const isTrustedAddress = (address: string) =>
    loader ? loader.isTrusted(address) : withoutFragment(address) === entryAddress

  const updatePreparation = createUpdatePreparation({ window })
  const shutdown = createShutdown({
    drain: ({ portrait }) => [
      session?.whenIdle(),
      services.workflowDrafts.whenIdle(),
      services.projectMedia.whenIdle(),
      services.articles.whenIdle(),
      services.harness.reset(),
      portrait ? services.portrait.reset() : null,
    ],
    closeRelay: () => relay?.close(),
    mayGo: () => session === null,
    exit: shell.exit,
  })

  const services = createServices({
    shell,
    version,
    userData,
    remoteInterface,
    cloud,
    allowedHosts,
    session: () => session,
    window,
    updateHooks: {
      notify(state) {
        if (state.status === 'error') loader?.unlock()
        window()?.page.send(bridgeEvents.updateState, state)
      },
      async prepareRenderer() {
        await loader?.lockForShell()
        await updatePreparation.prepare()
      },
      quiesce: shutdown.quiesce,
      credentials: async () => session?.exportForUpdate() ?? null,
      quit: shutdown.leaveNow,
    },
  })
  shell.onQuit(shutdown.onQuit)
  process.on('SIGTERM', shutdown.onTerminate)

  const mainWindow = createMainWindow({
    shell,
    platform,
    productName,
    version,
    icon: files.icon,
    page: { bridge: files.bridge, args: developmentArguments(cloud.settings.developmentOrigin) },
    loader: () => loader,
    isTrustedAddress,
    entryAddress,
    checkForUpdate: () => services.updater.check(true),
    onClosed() {
      services.localMedia.clear()
      void services.harness.reset()
    },
  })

  /** The test key lies where only this user reads it. Its file is looked at afresh for every use. */
  const testLoginKey = () =>
    readTestLoginKey({
      testLoginPackage,
      keyPath: join(
        platform === 'win32' ? join(shell.folders.home, '.morvia-ai-development') : userData,
        'test-login-key',
      ),
    })

  const restored = () => {
    if (!session) throw new Error('请等待客户端加载完成后重试')
    return session
  }
  registerChannels(
    { shell, mainWindow: window, loader: () => loader, isTrustedAddress, updater: services.updater },
    {
      ...accountChannels({ session: restored, testLoginKey }),
      ...cloudChannels({ shell, cloud, services }),
      ...fileChannels({ services, currentOwner: () => snapshot()?.user?.id }),
      ...programChannels({
        shell,
        platform,
        version,
        window: mainWindow,
        loader: () => loader,
        relay: () => relay,
        updatePreparation,
        isSignedIn: () => Boolean(snapshot()?.user),
        services,
      }),
    },
  )
  registerHelperViewChannels(shell, services.harness)

  await shellReady
  shell.describe({
    name: productName,
    userModelId: product.applicationId,
    icon: files.icon,
    about: { version, notice: productName },
  })

  const vault =
    platform === 'win32'
      ? encryptedVault(windowsCredentialProtection(), join(userData, 'phone-session.enc'))
      : processVault()
  if (handoff?.credentials) await vault.save(handoff.credentials)
  session = createAuth({
    origin: cloud.origin,
    vault,
    onChange: followSession({
      services,
      relay: () => relay,
      tellPage(changed) {
        const page = window()?.page
        if (page && !page.closed && isTrustedAddress(page.url)) page.send(bridgeEvents.authChanged, changed)
      },
    }),
  })
  if (handoff?.credentials) {
    const { id } = handoff.credentials.user
    delete handoff.credentials
    await restoreAfterUpdate(session)
    if (session.snapshot().user?.id !== id) throw new Error('更新后登录验证失败')
  }
  cloud.configureAuth(session)

  relay = createDesktopRelay({
    origin: cloud.origin,
    auth: session,
    harness: services.harness,
    portrait: services.portrait,
    name: hostname().slice(0, 80),
    onChange: state => window()?.page.send(bridgeEvents.relayState, state),
  })
  relay.sync()

  const partition = shell.partition()
  partition.allow(ask => allowRendererFullscreen(ask, window(), isTrustedAddress))
  const policy = contentSecurityPolicy(cloud.origin, cloud.mediaOrigins)
  // Native media brings a stricter policy of its own.
  partition.headers(
    (address): Record<string, string> =>
      services.localMedia.matches(address) ? {} : { 'Content-Security-Policy': policy },
  )
  loader = createWebLoader({
    shell,
    settings: files.webSettings,
    builtinRoot: files.interfaceRoot,
    localMedia: services.localMedia,
  })

  await mainWindow.open()
  if (handoff) acknowledge(version, snapshot()?.user?.id ?? null)
  services.updater.start()
}

/** In a development run one local service stands for the cloud and for the web site that the page was built for. */
const developmentArguments = (origin: string | null) => (origin ? { cloudApiBase: origin, webSite: origin } : undefined)

/** What a change of identity means for everything that belongs to an account. */
function followSession({
  services,
  relay,
  tellPage,
}: {
  services: Pick<ReturnType<typeof createServices>, 'localMedia' | 'portrait' | 'harness'>
  relay(): DesktopRelay | null
  tellPage(snapshot: AccountSnapshot): void
}) {
  const { localMedia, portrait, harness } = services
  let owner = ''
  return (snapshot: AccountSnapshot) => {
    localMedia.clear()
    relay()?.sync()
    const key = `${snapshot.user?.id ?? ''}:${snapshot.generation}`
    if (key !== owner) {
      owner = key
      void portrait.reset()
      void harness.reset()
    }
    tellPage(snapshot)
  }
}

/** A moment without network must not roll a good update back; everything else ends the start. */
async function restoreAfterUpdate(session: AccountSession): Promise<void> {
  const latest = Date.now() + RESTORE_MS
  for (;;) {
    try {
      await session.session()
      return
    } catch (error) {
      const status = (error as { status?: number }).status ?? 0
      const passing = codeOf(error) === 'AUTH_UNAVAILABLE' || (codeOf(error) === 'AUTH_REQUEST_FAILED' && status >= 500)
      if (!passing || Date.now() + RESTORE_PAUSE_MS > latest) throw error
      await pause(RESTORE_PAUSE_MS)
    }
  }
}
