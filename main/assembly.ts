/*
 * Builds the running program from its parts: cloud client, services, page loader, window, bridge
 * channels, session and phone relay. Much of it is joined before the shell is ready, so parts that
 * come later are passed as functions that read a shared variable at the time of the call. After
 * the shell is ready, a session handed over by an update is restored, then the relay and the page
 * policy are set up, and only then does the window open. Session changes flow back into the
 * services, the relay and the page through one listener.
 */
import { hostname } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { AccountSnapshot } from '#common/account.ts'
import { bridgeEvents } from '#common/bridge/methods.ts'
import { Failure } from '#common/failure.ts'
import { product } from '#common/product.ts'
import { within } from '#common/waiting.ts'
import { onStoredDamage } from '#platform/node/stored-file.ts'
import type { OnSecondLaunch } from '#platform/shell/index.ts'
import { type AccountSession, createAuth } from './account/session.ts'
import { readTestLoginKey } from './account/test-login-key.ts'
import { encryptedVault, processVault } from './account/vaults.ts'
import { windowsCredentialProtection } from './account/windows-protection.ts'
import { accountChannels } from './bridge/account.ts'
import { cloudChannels } from './bridge/cloud.ts'
import { fileChannels } from './bridge/files.ts'
import { registerChannels } from './bridge/guard.ts'
import { registerHelperViewChannels } from './bridge/helper-view.ts'
import { programChannels } from './bridge/program.ts'
import { createCloudClient } from './cloud/index.ts'
import { createDesktopRelay, type DesktopRelay } from './phone/relay.ts'
import { createProgramNotices } from './program/notices.ts'
import { allowRendererFullscreen, downloadHosts, withoutFragment } from './program/policy.ts'
import { createShutdown } from './program/shutdown.ts'
import { createServices, type Services } from './services.ts'
import type { Program, ProgramFiles } from './start-up.ts'
import { acknowledge, restoreAfterUpdate, type UpdateHandoff } from './updater/handoff.ts'
import { createUpdatePreparation } from './updater/update-preparation.ts'
import { createWebLoader, followFeed, type WebLoader } from './web-loader/loader.ts'
import { createMainWindow } from './window/main-window.ts'
import { contentSecurityPolicy } from './window/page-policy.ts'

const LOCK_MS = 60_000

/** Joins services, window and bridge while the browser is starting, and opens the window. */
export async function assemble({
  shell,
  system,
  process,
  files,
  shellReady,
  updateHandoff,
  onSecondLaunch,
  onTerminate,
}: Omit<Program, 'readFiles'> & {
  files: ProgramFiles
  shellReady: Promise<void>
  updateHandoff: UpdateHandoff | null
  onSecondLaunch(listener: OnSecondLaunch): void
  onTerminate(listener: () => void): void
}): Promise<void> {
  const { env, platform } = process
  const { userData } = shell.folders
  const { productName, version, testLoginPackage } = files.manifest
  // Only a literal true turns the remote interface on; a missing or any other value leaves it off.
  const remoteInterface = files.webSettings.enabled === true
  const cloud = createCloudClient({ environment: env, shellFetch: shell.fetch })
  const allowedHosts = downloadHosts(env.DOVREL_MEDIA_HOSTS, cloud.settings)

  // These stay null until their part is created further down. Closures must read them at each call
  // and allow for null, because a copy taken now would remain null.
  let phoneAuth: AccountSession | null = null
  let desktopRelay: DesktopRelay | null = null
  let webLoader: WebLoader | null = null
  // mainWindow is a constant declared further down, so calling this before that line has run
  // throws instead of returning null.
  const window = () => mainWindow.current()
  const snapshot = () => phoneAuth?.snapshot() ?? null

  const notices = createProgramNotices(() => window()?.page.send(bridgeEvents.programNotice))
  // Registered before the services are created, so damage that they find in their stored files is
  // already noted.
  onStoredDamage(notices.add)

  const rendererURL = pathToFileURL(join(files.web.builtinRoot, 'index.html')).href
  // Until the loader exists, only the built-in page counts, whatever its fragment. Afterwards the
  // loader alone decides.
  const isTrustedAddress = (address: string) =>
    webLoader ? webLoader.isTrusted(address) : withoutFragment(address) === rendererURL

  const updatePreparation = createUpdatePreparation({ window })
  const shutdown = createShutdown({
    savePage() {
      // At a system shutdown the browser dies first: a release on trial is deferred now, or its dead page would count
      // against it.
      webLoader?.lockForShell().catch(() => {})
      // The lock above is neither awaited nor allowed to fail the shutdown, so saving the page
      // starts at once.
      return updatePreparation.prepare()
    },
    // The services are looked up when the shutdown asks for this list, since they are created
    // after it. Without a session the first entry is undefined, and portrait is reset only if the
    // caller wants it, so the list may hold entries that are no promises.
    drain: ({ portrait }) => [
      phoneAuth?.whenIdle(),
      cloud.whenIdle(),
      services.workflowDrafts.whenIdle(),
      services.projectMedia.whenIdle(),
      services.articles.whenIdle(),
      services.harness.reset(),
      portrait ? services.portrait.reset() : null,
    ],
    closeRelay: () => desktopRelay?.close(),
    closeInterface: () => webLoader?.close(),
    mayGo: () => phoneAuth === null,
    exit: shell.exit,
  })

  const services = createServices({
    shell,
    version,
    userData,
    remoteInterface,
    cloud,
    allowedHosts,
    // The session is created last of these parts. The services get a function, so they see null
    // until then and the live session afterwards.
    session: () => phoneAuth,
    window,
    updater: { system, files: files.updater },
    updateHooks: {
      notify(state) {
        // Gives back the lock that prepareRenderer takes, since the program goes on running after
        // an update that failed.
        if (state.status === 'error') webLoader?.unlock()
        window()?.page.send(bridgeEvents.updateState, state)
      },
      async prepareRenderer() {
        // Limited, because the lock waits for a running download of the interface, which may take an hour.
        const late = () => new Error('当前任务尚未结束，请稍后重试')
        // The lock comes before the page is prepared. If it takes longer than a minute, the error
        // ends this step and the page isn't prepared at all.
        if (webLoader) await within(LOCK_MS, webLoader.lockForShell(), late)
        await updatePreparation.prepare()
      },
      async quiesce() {
        // The answer would be lost with the helper's host, and would have to be paid again.
        if (services.harness.isAnswering()) throw new Failure('AI 还在生成内容，请稍候，再重新检查更新')
        // Comes after the check for a running answer, so a refused update leaves everything
        // working.
        await shutdown.quiesce()
      },
      credentials: async () => phoneAuth?.exportForUpdate() ?? null,
      quit: shutdown.leaveNow,
    },
  })
  const page = { bridge: files.bridge, args: developmentArguments(cloud.settings.developmentOrigin) }
  // Needs the local media of the services and therefore follows them. From here on
  // isTrustedAddress asks the loader.
  webLoader = createWebLoader({
    shell,
    settings: files.webSettings,
    root: join(userData, 'web-resources'),
    files: files.web,
    page,
    version,
    system: process,
    localMedia: services.localMedia,
  })
  // Both listeners are set before the wait for the shell, so a quit or a termination during the
  // start already takes the ordered way out.
  shell.onQuit(shutdown.onQuit)
  onTerminate(shutdown.onTerminate)

  const mainWindow = createMainWindow({
    shell,
    platform,
    productName,
    version,
    icon: files.icon,
    page,
    loader: () => webLoader,
    isTrustedAddress,
    rendererURL,
    downloads: services.pageDownloads,
    savePage: updatePreparation.prepare,
    saveHelper: services.harness.saveDrafts,
    checkForUpdate: () => services.updater.check(true),
    // Local media and the helper are let go with the window. The reset runs on unawaited, so
    // closing doesn't wait for it.
    onClosed() {
      services.localMedia.clear()
      resetAside(services.harness)
    },
  })
  onSecondLaunch(async () => {
    // The shutdown may begin while the window is being brought forward, so it is asked about again
    // afterwards. A second launch is told that the window is shown only if the program is still
    // staying.
    if (!shutdown.isEnding()) await mainWindow.bringForward()
    return shutdown.isEnding() ? 'ends' : 'shown'
  })

  /** Reads the test login key anew for every use, from a folder of the current user. */
  const testLoginKey = () =>
    readTestLoginKey({
      testLoginPackage,
      keyPath: join(
        platform === 'win32' ? join(shell.folders.home, '.morvia-ai-development') : userData,
        'test-login-key',
      ),
    })

  // The channels are registered before the session exists. A call that comes too early gets a
  // request to wait instead of running into null.
  const restored = () => {
    if (!phoneAuth) throw new Error('请等待客户端加载完成后重试')
    return phoneAuth
  }
  // Comes well before createWindow, so the page finds its channels from its first call on.
  registerChannels(
    { shell, mainWindow: window, loader: () => webLoader, isTrustedAddress, updater: services.updater },
    {
      ...accountChannels({ session: restored, testLoginKey }),
      ...cloudChannels({ shell, cloud, services }),
      ...fileChannels({ services, currentOwner: () => snapshot()?.user?.id }),
      ...programChannels({
        shell,
        platform,
        version,
        window: mainWindow,
        loader: () => webLoader,
        relay: () => desktopRelay,
        updatePreparation,
        notices,
        isSignedIn: () => Boolean(snapshot()?.user),
        services,
      }),
    },
  )
  registerHelperViewChannels(shell, services.harness)

  // Everything above runs while the browser is still starting. What follows may rely on a ready
  // shell.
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
  // The credentials go into the vault before createAuth receives it, so the new session can find
  // them there. The user is taken out first, because the vault stores only the rest.
  if (updateHandoff?.credentials) {
    const { user: _, ...stored } = updateHandoff.credentials
    await vault.save(stored)
  }
  phoneAuth = createAuth({
    origin: cloud.origin,
    vault,
    onChange: followSession({
      services,
      // The relay is created after the session, and the restoring below may already report a
      // change. Such a change finds null here and is made up for by the sync that follows the
      // relay's creation.
      relay: () => desktopRelay,
      tellPage(changed) {
        const page = window()?.page
        // An account's data goes only to an open page at an address of the program, because the
        // window may have closed or moved elsewhere by the time of the change.
        if (page && !page.closed && isTrustedAddress(page.url)) page.send(bridgeEvents.authChanged, changed)
      },
    }),
  })
  if (updateHandoff?.credentials) {
    const { id } = updateHandoff.credentials.user
    // The id is read first, then the credentials are dropped from the handoff, which this function
    // still holds until its end. Later steps need only to know that there was a handoff.
    delete updateHandoff.credentials
    await restoreAfterUpdate(phoneAuth, id)
  }
  cloud.configureAuth(phoneAuth)

  desktopRelay = createDesktopRelay({
    origin: cloud.origin,
    auth: phoneAuth,
    harness: services.harness,
    portrait: services.portrait,
    name: hostname().slice(0, 80),
    onChange: state => window()?.page.send(bridgeEvents.relayState, state),
  })
  // Catches up with session changes from before the relay existed, such as the restored sign-in.
  desktopRelay.sync()

  const partition = shell.partition()
  // Permissions and headers are set before the window is created, so they hold from the first page
  // load.
  partition.allow(ask => allowRendererFullscreen(ask, window(), isTrustedAddress))
  const policy = contentSecurityPolicy(cloud.origin, cloud.mediaOrigins)
  // Native media sets a stricter policy itself.
  partition.headers(
    (address): Record<string, string> =>
      services.localMedia.matches(address) ? {} : { 'Content-Security-Policy': policy },
  )
  await mainWindow.createWindow()
  // Only after the window has been created is the update acknowledged; an error in any step before
  // this ends the function without it. The user is null if nobody is signed in.
  if (updateHandoff) acknowledge(version, snapshot()?.user?.id ?? null)
  services.updater.start()
  if (webLoader) followFeed(webLoader)
}

/** In a development run one local service stands for the cloud and for the web site that the page was built for. */
const developmentArguments = (origin: string | null) => (origin ? { cloudApiBase: origin, webSite: origin } : undefined)

/** No caller awaits this reset, so its failure must not end the process. */
function resetAside(service: { reset(): Promise<void> }): void {
  service.reset().catch(error => console.warn('后台服务未能重置', error))
}

/** Resets everything that belongs to an account when the user or the session changes. */
function followSession({
  services,
  relay,
  tellPage,
}: {
  services: Pick<Services, 'localMedia' | 'portrait' | 'harness'>
  relay(): DesktopRelay | null
  tellPage(snapshot: AccountSnapshot): void
}) {
  const { localMedia, portrait, harness } = services
  // Every key contains a colon, so the empty string equals none of them and the first snapshot
  // always resets both services.
  let owner = ''
  return (snapshot: AccountSnapshot) => {
    // These two run for every change, even if user and generation stay the same.
    localMedia.clear()
    relay()?.sync()
    // User u1 in generation 2 gives "u1:2", and signed out in generation 3 gives ":3". The same
    // user in a new generation is a new owner too, so nothing from the earlier session lives on in
    // the services.
    const key = `${snapshot.user?.id ?? ''}:${snapshot.generation}`
    if (key !== owner) {
      owner = key
      resetAside(portrait)
      resetAside(harness)
    }
    // The page is told once the resets have begun, not when they are done.
    tellPage(snapshot)
  }
}
