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
  /** The settings as they were last read, and the place of newer ones. */
  loaded(): DefaultSettings | undefined
  keep(settings: DefaultSettings): void
  /** Gives up readings that are under way: their answers are older than the change. */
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
    /** Without a category the system's defaults come back. */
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
        // The cloud refuses a change of settings that are no longer the newest.
        if (holds()) readAgain()
        throw error
      } finally {
        store.set({ saving: false })
      }
    },
  }
}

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
