import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { isSignedIn } from '../works/downloads/downloads.ts'
import { createSettingsChange } from './change-settings.ts'

/** What the account's new videos get without asking. `scope` changes with the account. */
export function useDefaultSettings() {
  const { user, generation } = useSession()
  const queries = useQueryClient()
  const ownerId = user?.id ?? 'browser'
  const queryKey = ['default-settings', ownerId, generation]
  const { data, error, isPending, isFetching, refetch } = useQuery({
    queryKey,
    queryFn: cloudApi.defaultSettings,
    enabled: user !== null,
    retry: false,
    staleTime: 0,
    // The main process knows more about the network than the page does.
    networkMode: 'always',
  })
  // Another account mounts everything anew, so this one's is meant for good.
  const [settings] = useState(() =>
    createSettingsChange({
      ...cloudApi,
      holds: () => isSignedIn({ ownerId, generation }),
      loaded: () => queries.getQueryData(queryKey),
      keep: answer => void queries.setQueryData(queryKey, answer),
      stopReading: () => queries.cancelQueries({ queryKey }),
      readAgain: () => void queries.refetchQueries({ queryKey }),
    }),
  )
  const { saving } = useStore(settings.store)
  return { data, error, isPending, isFetching, refetch, scope: queryKey.join(':'), saving, change: settings.change }
}
