import type { DovrelDesktop, DovrelDevelopment } from '#common/bridge/index.ts'
import { type BridgeCalls, bridgeChannels, bridgeEvents, bridgeMethods } from '#common/bridge/methods.ts'
import type { BridgeHost } from '#platform/shell/index.ts'

/** Exposes `dovrelDesktop` to the page before the page's own scripts run. */
export default function bridge(host: BridgeHost): void {
  const { invoke } = host
  const ask = invoke as <Channel extends keyof BridgeCalls>(
    channel: Channel,
    ...sent: Parameters<BridgeCalls[Channel]>
  ) => ReturnType<BridgeCalls[Channel]>
  const forwarded = Object.fromEntries(
    Object.entries(bridgeMethods).map(([name, [channel, parameters]]) => [
      name,
      (...values: unknown[]) => invoke(channel, ...values.slice(0, parameters)),
    ]),
  )
  /** Subscribes a listener to an event's payload and returns a function that unsubscribes it. */
  const subscription = (event: string) => (listener: (value: never) => void) =>
    host.on(event, (value: never) => listener(value))

  const own = {
    async prepareAvatarPairFiles(front, side, expectedSession) {
      const paths = await Promise.all([host.pathForFile(front), host.pathForFile(side)])
      return ask(bridgeChannels.avatarPairPrepare, { paths, expectedSession })
    },
    readWorkflowDraft: ownerId => ask(bridgeChannels.workflowRead, { ownerId }),
    writeWorkflowDraft: (ownerId, state) => ask(bridgeChannels.workflowWrite, { ownerId, state }),

    onSessionChanged(listener) {
      if (typeof listener !== 'function') throw new TypeError('账号状态订阅无效')
      return subscription(bridgeEvents.authChanged)(listener)
    },
    onUpdateState: subscription(bridgeEvents.updateState),
    onPrepareUpdate(listener) {
      const stop = host.on(bridgeEvents.updatePrepare, async (id: string) => {
        try {
          await listener()
          await ask(bridgeChannels.updatePrepared, { id })
        } catch {
          await ask(bridgeChannels.updatePrepared, { id, error: true }).catch(() => {})
        }
      })
      ask(bridgeChannels.updateReady).catch(() => {})
      return stop
    },
    onProgramNotice: listener => host.on(bridgeEvents.programNotice, () => listener()),
    onBusinessHelperFailure: subscription(bridgeEvents.helperFailure),
    onBusinessHelperTourAction: subscription(bridgeEvents.helperTourAction),
    onOpenMyContext: listener => host.on(bridgeEvents.openMyContext, () => listener()),
    onOpenCompanion: subscription(bridgeEvents.openCompanion),
    onStay: listener => host.on(bridgeEvents.stay, () => listener()),
  } satisfies Partial<DovrelDesktop>

  host.expose('dovrelDesktop', { ...forwarded, ...own })

  const { cloudApiBase, webSite } = host.args
  if (cloudApiBase && webSite) host.expose('dovrelDevelopment', { cloudApiBase, webSite } satisfies DovrelDevelopment)
}
