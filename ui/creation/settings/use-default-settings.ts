import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { DefaultSettingKey, DefaultSettings } from '#common/creation/default-settings.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { boundTo } from '../cloud/account.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { isSignedIn } from '../works/downloads/downloads.ts'

/** Changes an account's default settings, one at a time. */
export function createSettingsChange({
  holds,
  loaded,
  keep,
  readAgain,
  stopReading,
  updateDefaultSetting,
  resetDefaultSettings,
}: Pick<typeof cloudApi, 'updateDefaultSetting' | 'resetDefaultSettings'> & {
  /** Whether the account of these settings is still signed in. */
  holds(): boolean
  /** Reads and writes the query cache. */
  loaded(): DefaultSettings | undefined
  keep(settings: DefaultSettings): void
  /** Cancels running reads: their answers would be stale after the change. */
  stopReading(): Promise<void>
  readAgain(): void
}) {
  const store = createStore({ saving: false })
  function check() {
    if (!holds()) throw new Error('账号已切换，请重新加载')
  }
  const own = boundTo(check, { stopReading, updateDefaultSetting, resetDefaultSettings })

  return {
    store,
    /** Changes one default, or resets all of them without a category. */
    async change(category?: DefaultSettingKey, value?: unknown): Promise<DefaultSettings> {
      check()
      const before = loaded()
      if (!before || store.read().saving) throw new Error('请等待默认设置加载或修改完成')
      store.set({ saving: true })
      try {
        await own.stopReading()
        const after = category
          ? await own.updateDefaultSetting(before.revision, category, value)
          : await own.resetDefaultSettings(before.revision)
        keep(after)
        return after
      } catch (error) {
        // The cloud refuses changes of an outdated revision.
        if (holds()) readAgain()
        throw error
      } finally {
        store.set({ saving: false })
      }
    },
  }
}

/** The account's default settings for new videos. `scope` changes with the account. */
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
    // Calls go through the main process: the browser's online state doesn't matter.
    networkMode: 'always',
  })
  // Captures this account in the first render: another account remounts the page.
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
