import { useRef, useState } from 'react'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { workspaceScopeKey } from '#ui/console/shared/requests/request.ts'

/** What a dialog or sheet writes, one thing at a time, and why it didn't work. What was typed stays there. */
export function useFormSave(otherwise = '保存失败') {
  const refresh = useConsoleRefresh()
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  return {
    busy,
    error,
    setError,
    /** True once it is stored. */
    async run(write: () => Promise<unknown>): Promise<boolean> {
      if (running.current) return false
      const scope = workspaceScopeKey()
      running.current = true
      setBusy(true)
      setError('')
      try {
        await write()
        return scope === workspaceScopeKey()
      } catch (failure) {
        setError(cleanBridgeError(failure, otherwise))
        // What is shown is out of date: whoever begins again has the newest.
        if ([404, 409].includes(statusOf(failure))) void refresh()
        return false
      } finally {
        running.current = false
        setBusy(false)
      }
    },
  }
}

export type FormSave = ReturnType<typeof useFormSave>
