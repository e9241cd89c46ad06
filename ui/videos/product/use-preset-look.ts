/*
 * Looks up the preset behind an id through a query cached per account and id. Ids with the prefix
 * `platform_` are asked for one by one; others are searched for in the whole catalog.
 */
import { useQuery } from '@tanstack/react-query'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import type { ChosenPreset } from '../persons/index.ts'

/** Who a brief's `presetId` names; nothing while that isn't known, or can't be read. */
export function usePresetLook(presetId: string): ChosenPreset | undefined {
  const session = useSession()
  const { data } = useQuery<ChosenPreset | null>({
    queryKey: ['commerce-preset', accountKey(session), presetId],
    networkMode: 'always',
    enabled: session.user !== null && presetId !== '',
    async queryFn() {
      if (presetId.startsWith('platform_')) return creationApi.platformPortrait(presetId)
      const { presets = [] } = await creationApi.portraitCatalog()
      // A query function must not resolve to undefined, so a missing preset is null here and is
      // turned back into undefined below.
      return presets.find(({ id }) => id === presetId) ?? null
    },
  })
  return presetId ? (data ?? undefined) : undefined
}
