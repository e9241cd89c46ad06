import { useQuery } from '@tanstack/react-query'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import type { ChosenPreset } from './records.ts'

/** The ready-made person of that id, of the platform or not; nothing while it isn't known, or can't be read. */
export function usePresetLook(id: string): ChosenPreset | undefined {
  const session = useSession()
  const { data } = useQuery<ChosenPreset | null>({
    queryKey: ['preset-look', accountKey(session), id],
    networkMode: 'always',
    // Every answer has a new address: the picture would flicker whenever the user comes back to the window.
    staleTime: 120_000,
    enabled: session.user !== null && id !== '',
    async queryFn() {
      if (id.startsWith('platform_')) return creationApi.platformPortrait(id)
      const { presets = [] } = await creationApi.portraitCatalog()
      return presets.find(preset => preset.id === id) ?? null
    },
  })
  return id ? (data ?? undefined) : undefined
}
