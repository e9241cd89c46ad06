/*
 * Builds the handlers for the window, updates, web resources and notices, and for the helper,
 * context, poster, article and portrait services. Most entries are method references, which the
 * guard calls without a receiver, so they must work without `this`. The loader and the relay come
 * through getters and may be null; their channels then answer with null, a disabled status or the
 * offline state instead of failing. Poster failures are turned into answers, while errors from
 * other handlers reach the guard.
 */
import { failedAnswer } from '#common/cloud/exchange.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { type DesktopRelay, relayOffline } from '../phone/relay.ts'
import type { ProgramNotices } from '../program/notices.ts'
import type { Services } from '../services.ts'
import type { UpdatePreparation } from '../updater/update-preparation.ts'
import type { WebLoader } from '../web-loader/loader.ts'
import type { MainWindow } from '../window/main-window.ts'
import type { Handlers } from './guard.ts'

/**
 * Counted in UTF-8 bytes, not characters: 133,333 Chinese characters of three bytes each make
 * 399,999 and fit, one more does not.
 */
const MOST_COPIED_BYTES = 400_000
/**
 * A platform without an entry here is reported to the page as linux.
 */
const platformNames = new Map<NodeJS.Platform, string>([
  ['win32', 'windows'],
  ['darwin', 'macos'],
])

/** The window, updates and resources of the program itself, and the services that have a view of their own. */
export function programChannels({
  shell,
  platform,
  version,
  window,
  loader,
  relay,
  updatePreparation,
  notices,
  isSignedIn,
  services,
}: {
  shell: Pick<DesktopShell, 'copy'>
  platform: NodeJS.Platform
  version: string
  window: MainWindow
  /**
   * A getter, because the loader is looked up on each call and may be null at any of them.
   */
  loader(): WebLoader | null
  relay(): DesktopRelay | null
  updatePreparation: UpdatePreparation
  notices: ProgramNotices
  isSignedIn(): boolean
  services: Pick<Services, 'updater' | 'harness' | 'myContext' | 'posterService' | 'articles' | 'portrait'>
}) {
  const { updater, harness, myContext, posterService, articles, portrait } = services
  // The states in which a check for web resources is refused, so that it doesn't run alongside an
  // update of the program. In the installing state the guard already turns that channel away.
  const updating = ['downloading', 'preparing', 'saving', 'installing']

  // An update check counts as automatic only when the page sends exactly true; missing input makes
  // it a manual one.
  return {
    'dovrel:platform': () => platformNames.get(platform) ?? 'linux',
    'dovrel:version': () => version,
    'dovrel:minimize': window.minimize,
    'dovrel:maximize': window.maximize,
    'dovrel:close': window.close,

    'dovrel:update-state': updater.snapshot,
    'dovrel:update-check': input => updater.check(input?.automatic !== true),
    'dovrel:update-install': updater.install,
    'dovrel:update-ready': updatePreparation.pageIsReady,
    'dovrel:update-prepared': updatePreparation.answered,
    'dovrel:web-resource-info': () => loader()?.info() ?? null,
    'dovrel:web-resource-ready': value => loader()?.ready(value) ?? null,
    'dovrel:web-resource-state': () => loader()?.status() ?? { status: 'disabled' },
    'dovrel:web-resource-check': () => {
      if (updating.includes(updater.snapshot().status)) throw new Error('SHELL_UPDATE_IN_PROGRESS')
      // The fallback covers a missing loader; the status channel answers the same in that case.
      return loader()?.check() ?? { status: 'disabled' }
    },
    'dovrel:program-notices': notices.take,
    'dovrel:desktop-relay-state': () => relay()?.snapshot() ?? relayOffline,

    'dovrel:business-helper-show': harness.showHelper,
    'dovrel:mentor-workspace-show': harness.showMentor,
    'dovrel:mentor-agent': harness.mentor,
    'dovrel:mentor-copy': async text => {
      // The type is tested first, as trim and byteLength would throw on other values. Trimming
      // serves only to refuse blank text; what is copied keeps its spaces.
      const fits = typeof text === 'string' && text.trim() !== '' && Buffer.byteLength(text) <= MOST_COPIED_BYTES
      // Being signed out and sending unfit text give the same message, and the clipboard stays
      // untouched in both cases.
      if (!isSignedIn() || !fits) throw new Error('复制内容无效')
      await shell.copy({ text })
    },
    'dovrel:business-helper-tour': harness.onboarding,
    'dovrel:business-helper-hide': harness.hide,
    'dovrel:business-helper-tooltip': harness.navigationTooltip,
    'dovrel:business-helper-resize': harness.resize,
    'dovrel:my-context-read': myContext.read,
    'dovrel:my-context-save': myContext.save,
    'dovrel:my-context-add': myContext.add,
    'dovrel:poster': request => posterService.execute(request).catch(failedAnswer),
    'dovrel:wechat-growth': articles.execute,

    'dovrel:portrait-current': portrait.current,
    'dovrel:portrait-reset': portrait.reset,
    'dovrel:portrait-prepare': portrait.prepare,
    'dovrel:portrait-choose': portrait.choose,
    'dovrel:portrait-preview': portrait.preview,
    'dovrel:portrait-clip': portrait.clip,
    'dovrel:portrait-activity': portrait.activity,
    'dovrel:portrait-render': portrait.render,
    'dovrel:portrait-status': portrait.status,
    'dovrel:portrait-cancel': portrait.cancel,
    'dovrel:portrait-save': portrait.save,
  } satisfies Partial<Handlers>
}
