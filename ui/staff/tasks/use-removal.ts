import { cleanBridgeError } from '#common/failure.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** One removal at a time. Whatever becomes of it, the lists show what is stored. */
export function useRemoval(otherwise: string) {
  const { busy, alone } = useAlone()
  const refresh = useConsoleRefresh()

  const remove = (work: () => Promise<unknown>) =>
    alone(async () => {
      const scope = workspaceScopeKey()
      try {
        await work()
      } catch (error) {
        if (scope === workspaceScopeKey()) toast.error(cleanBridgeError(error, otherwise))
      }
      // The next one names the versions that this one has left.
      await refresh()
    })
  return { busy, remove }
}
