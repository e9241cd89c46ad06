import { useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/** One removal at a time. Whatever becomes of it, the lists show what is stored. */
export function useRemoval(otherwise: string) {
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const refresh = useConsoleRefresh()

  async function remove(work: () => Promise<unknown>) {
    if (running.current) return
    const scope = workspaceScopeKey()
    running.current = true
    setBusy(true)
    try {
      await work()
    } catch (error) {
      if (scope === workspaceScopeKey()) toast.error(cleanBridgeError(error, otherwise))
    }
    // The next one names the versions that this one has left.
    await refresh()
    running.current = false
    setBusy(false)
  }
  return { busy, remove }
}
