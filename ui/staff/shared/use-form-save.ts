import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { offerWritten } from '#ui/console/shared/requests/refused-form.ts'
import { isOutdated, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

/** What a dialog or sheet writes, one thing at a time, and why it didn't work. What was typed stays there. */
export function useFormSave(otherwise = '保存失败') {
  const refresh = useConsoleRefresh()
  const { busy, alone } = useAlone()
  const [error, setError] = useState('')

  return {
    busy,
    error,
    setError,
    /** True once it is stored. `form` holds what was typed, `before` what stood there. */
    run: (write: () => Promise<unknown>, form?: unknown, before?: unknown) =>
      alone(async () => {
        const scope = workspaceScopeKey()
        setError('')
        try {
          await write()
          return scope === workspaceScopeKey()
        } catch (failure) {
          setError(cleanBridgeError(failure, otherwise))
          // Whoever begins again has the newest.
          if (isOutdated(failure)) void refresh()
          offerWritten(failure, form, before)
          return false
        }
      }),
  }
}

export type FormSave = ReturnType<typeof useFormSave>
