/*
 * Wires the main process together: it takes the shell, the cloud client and the live session, and
 * returns one object with the services that share them. Account state is read through `snapshot`
 * at the moment of use, and events for the page leave through `send`. Generated media runs through
 * two download stores, one for the user's folder and one for a folder in the user data, which know
 * each other's record file. Calls to services that are created later go through arrow functions,
 * while members passed directly need their service to exist already.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { AccountSnapshot } from '#common/account.ts'
import { bridgeEvents } from '#common/bridge/methods.ts'
import type { CloudErrorEnvelope, LocalURL, MediaTicket } from '#common/cloud/exchange.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'
import type { AccountSession } from './account/session.ts'
import { createArticleGrowth } from './articles/index.ts'
import { createBrandImageCache } from './caches/brand-images.ts'
import { createPreviewMedia } from './caches/preview-media.ts'
import { createTemplatePreviewCache } from './caches/template-previews.ts'
import { requestOf } from './cloud/account-caller.ts'
import type { CloudClient } from './cloud/index.ts'
import { createSupport } from './cloud/support.ts'
import { createCustomerConsole } from './console/index.ts'
import { createHarness } from './helper/index.ts'
import { createMediaService, type MediaService } from './helper/media/index.ts'
import { createMentorResources } from './helper/mentor-resources.ts'
import { createAudioReader } from './media/audio.ts'
import { createGeneratedDownloads } from './media/downloads.ts'
import { createLocalMedia } from './media/native-media.ts'
import { createMyContext } from './my-context.ts'
import { createPortrait } from './portrait/index.ts'
import { createPosterService, type PosterService } from './posters/index.ts'
import type { DownloadHosts } from './program/policy.ts'
import { chooseMaterial, choosePosterImages, exportPoster, readBrandImage, readContext } from './saving/adapters.ts'
import { createPageDownloads } from './saving/page-downloads.ts'
import { createSaving } from './saving/saving.ts'
import { createSettings } from './saving/settings.ts'
import { createUpdater, type UpdateHooks, type UpdaterOptions } from './updater/controller.ts'
import { createWorkflowDrafts } from './workflow-drafts.ts'

/**
 * `session` and `window` are functions because both values change while the program runs; a
 * service that kept the first result would go on with a missing session or a closed window.
 */
export type ServicesOptions = {
  shell: DesktopShell
  version: string
  userData: string
  /** Whether the interface runs on the program's own scheme, where a page can't load file URLs. */
  remoteInterface: boolean
  cloud: CloudClient
  allowedHosts: DownloadHosts
  /** Null until the session is restored. */
  session(): AccountSession | null
  window(): Window | null
  updater: Pick<UpdaterOptions, 'system' | 'files'>
  updateHooks: UpdateHooks
}

/**
 * Derived from the returned object, so a service added there appears here without a second
 * declaration.
 */
export type Services = ReturnType<typeof createServices>

/**
 * Builds all services of the main process. They get each other and the session through functions that are called when
 * needed, so the order of creation doesn't matter.
 */
export function createServices(options: ServicesOptions) {
  const { shell, version, userData, remoteInterface, cloud, allowedHosts, session, window, updateHooks } = options
  const file = (name: string) => join(userData, name)
  // In a packaged program the runtime is `harness` below the resources; otherwise the folder name
  // carries the machine, for example `harness-runtime/win32-x64`.
  const { packaged, resources } = shell.program
  /** The agent runtime that ships beside the program. */
  const runtimeRoot = packaged
    ? join(resources, 'harness')
    : join(resources, 'harness-runtime', `${process.platform}-${process.arch}`)
  const snapshot = (): AccountSnapshot | null => session()?.snapshot() ?? null
  const downloadIdentity = async () => {
    const account = session()
    if (!account) throw new Error('请先登录')
    return account.downloadIdentity()
  }
  // The cast only informs the type checker: the answer may be an error envelope instead of a
  // ticket, so callers have to tell the two apart.
  const media = (assetId: string) =>
    cloud.request(requestOf('GET', `/v1/assets/${assetId}/media`)) as Promise<MediaTicket | CloudErrorEnvelope>

  /** Sends an event to the page; false without a window. */
  const send = (event: string, ...values: unknown[]) => {
    const target = window()
    if (!target || target.closed) return false
    target.page.send(event, ...values)
    return true
  }

  // The two kinds of interface keep their drafts under different names, so neither opens the
  // other's.
  const workflowDrafts = createWorkflowDrafts(file(remoteInterface ? 'workflow-drafts-v1' : 'workflow-drafts'))
  // Taken off the client and passed on without it, so neither function may depend on `this`.
  const { request, upload } = cloud
  const myContext = createMyContext({ root: file('my-context'), snapshot, request })
  const updater = createUpdater({ shell, ...options.updater, version, runtimeRoot, hooks: updateHooks })
  const harness = createHarness({
    shell,
    window,
    identity: () => snapshot()?.user ?? null,
    snapshot,
    mentorResources: createMentorResources({ snapshot, request }),
    getContext: () => readContext(myContext, cloud),
    assistantStream: cloud.assistantStream,
    // `mediaService` is a `const` further down. Naming it directly here would throw a
    // `ReferenceError`; the arrow looks it up at call time, so the harness must not call it while
    // it is being created.
    media: (...call) => mediaService.execute(...call),
    onOpenCompanion: input => send(bridgeEvents.openCompanion, input),
    onOnboardingAction: action => send(bridgeEvents.helperTourAction, action),
    onOpenContext() {
      // The other events may get lost without a window, but here the missing page becomes an error
      // for the caller.
      if (!send(bridgeEvents.openMyContext)) throw new Error('上下文设置暂时无法打开')
    },
    onFailure: message => send(bridgeEvents.helperFailure, message),
    downloadFolder: () => settings.downloadDirectory(),
    runtimeRoot,
    hostRoot: join(resources, 'harness-host'),
  })
  // Python comes from inside the harness runtime, so a change to that runtime's layout has to be
  // followed here, too.
  const portrait = createPortrait({
    shell,
    window,
    snapshot,
    root: packaged ? join(resources, 'portrait') : join(resources, '..', 'packages', 'portrait'),
    pythonRoot: join(runtimeRoot, 'runtime/primary-runtime/dependencies/python'),
    siteRoot: join(resources, packaged ? 'portrait-site' : `portrait-runtime/${process.platform}-${process.arch}`),
    onSaved: path => saving.addOpenedPath(path),
    media,
    readMedia: (value, assetId) => saving.readDownloadBytes(value, undefined, assetId),
    upload,
  })

  const localMedia = createLocalMedia({ snapshot })
  // An interface on the program's own scheme gets an address registered with the local media
  // service; otherwise the page loads the `file:` URL itself.
  const localURL: LocalURL = remoteInterface ? localMedia.register : path => pathToFileURL(path).href

  const settings = createSettings({ shell, window, userData })
  // `settings.downloadDirectory` is read right here, not at call time, so `settings` has to be
  // created first; the same goes for `generatedDownloads.recordSaved` in the service below.
  const generatedDownloads = createGeneratedDownloads({
    directory: settings.downloadDirectory,
    recordFile: () => file('generated-downloads.json'),
    // The other store's record, as `protectedRecordFile` is in `projectMedia`: the two file names
    // appear crosswise and have to change together.
    copiesRecordFile: () => file('project-media.json'),
    media,
    ack: id => cloud.request(requestOf('POST', '/v1/projects/download-ack', { asset_id: id })),
    snapshot,
    allowedHosts,
    localURL,
  })
  const saving = createSaving({
    shell,
    window,
    downloadDirectory: settings.downloadDirectory,
    snapshot,
    downloadIdentity,
    media,
    allowedHosts,
    recordSaved: generatedDownloads.recordSaved,
  })

  const cache = { snapshot, localURL, allowedHosts }
  const previewMedia = createPreviewMedia({ ...cache, root: file('preview-media'), media })
  const brandImages = createBrandImageCache({
    ...cache,
    root: file('brand-image-cache'),
    media,
    async thumbnail(bytes) {
      const small = await shell.recode(bytes, { fit: 320, type: 'png' })
      if (!small) throw new Error('图片预览不可用')
      return small.bytes
    },
  })
  const templatePreviews = createTemplatePreviewCache({ ...cache, root: file('template-preview-cache') })
  const projectMedia = createGeneratedDownloads({
    managedRoot: file('project-media'),
    protectedRecordFile: () => file('generated-downloads.json'),
    async directory() {
      const folder = file('project-media')
      // Made on every lookup, so the store gets its folder back after a deletion; with `recursive`
      // an existing one is no error.
      await mkdir(folder, { recursive: true })
      return folder
    },
    recordFile: () => file('project-media.json'),
    media,
    snapshot,
    allowedHosts,
    localURL,
  })

  const mediaService: MediaService = createMediaService({
    poster: (...call) => posterService.execute(...call),
    snapshot,
    request,
    upload,
    downloads: generatedDownloads,
    readBrandImage: address => readBrandImage({ saving, shell }, address),
    portraitPrepare: portrait.prepare,
    prepareAvatarPair: cloud.prepareAvatarPair,
    releaseAvatarPair: cloud.releaseAvatarPair,
    chooseFile: kind => chooseMaterial({ shell, window }, kind),
  })
  const posterService: PosterService = createPosterService({
    exportFile: (input, expected) => exportPoster({ saving, snapshot }, input, expected),
    root: file('poster-workspaces'),
    snapshot,
    request,
    upload,
    downloads: generatedDownloads,
    readMedia: value => saving.readDownloadBytes(value),
    // The spread comes first, so members named `assetId`, `data` or `localOnly` in `expected`
    // can't override the ones set here.
    brandImage: (assetId, expected, localOnly) => brandImages.get({ ...expected, assetId, data: true, localOnly }),
    chooseFile: choice => choosePosterImages({ shell, window }, choice),
  })

  return {
    readAudio: createAudioReader({ settings: cloud.settings, snapshot }),
    workflowDrafts,
    myContext,
    updater,
    harness,
    portrait,
    localMedia,
    settings,
    generatedDownloads,
    saving,
    pageDownloads: createPageDownloads({ saving, tell: message => shell.message(window(), { message }) }),
    previewMedia,
    brandImages,
    templatePreviews,
    projectMedia,
    mediaService,
    posterService,
    articles: createArticleGrowth({
      root: file('wechat-growth'),
      shell,
      snapshot,
      request,
      saving,
      myContext,
      agent: harness.wechatGrowth,
      poster: posterService,
    }),
    customerConsole: createCustomerConsole({
      request,
      // Undefined while there is no session, since the snapshot is null then.
      generation: () => snapshot()?.generation,
      openExternal: shell.openAddress,
      choose: saving.saveTarget,
      async write(path, bytes) {
        // Written first, so that a failed write leaves no path registered as opened.
        await saving.writeSavedMedia(path, bytes)
        saving.addOpenedPath(path)
      },
    }),
    support: createSupport({ origin: cloud.origin }),
  }
}
