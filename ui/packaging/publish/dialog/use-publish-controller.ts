import { useEffect, useState, useSyncExternalStore } from 'react'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { askAtEnd, orRestart } from '#ui/kit/session/question-at-end.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { createPublishController, type PublishController } from '../rules/controller.ts'
import { createPublishRegistry, type PublishSnapshot } from '../rules/state.ts'
import { createSocialPublishingClient } from '../social-client.ts'

const client = createSocialPublishingClient(callCloud, 'desktop')
const registry = createPublishRegistry()
let mounted: PublishController | undefined

/**
 * Changes the registry to the signed-in user's part, and asks before the window's end would lose its contents, also while
 * no publish dialog is mounted.
 */
const guardRegistry = onFirstUse(() => {
  askAtEnd(registry.isUnsaved, '请先发布“多平台发布”里的内容', orRestart)
  getDesktopBridge().onSessionChanged(account => {
    if (accountKey(account) === registry.scope) return
    registry.enter(accountKey(account))
    mounted?.reset()
  })
})

export type Publishing = { state: PublishSnapshot; controller: PublishController }

/** The controller of a mounted dialog, on the page's one registry. */
export function usePublishController(): Publishing {
  const session = useSession()
  const [controller] = useState(() => {
    registry.enter(accountKey(session))
    return createPublishController(client, () => crypto.randomUUID(), undefined, registry)
  })
  useEffect(() => {
    guardRegistry()
    controller.activate()
    mounted = controller
    return () => {
      mounted = undefined
      controller.dispose()
    }
  }, [controller])
  return { controller, state: useSyncExternalStore(controller.subscribe, controller.snapshot) }
}
