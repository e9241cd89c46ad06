import { useState } from 'react'
import type { ArticleCover } from '#common/articles/records.ts'
import { draftStorage } from '#ui/creation/workspace/projects/crash-safe-storage.ts'

/**
 * What the user wants changed about this cover. Stored until the article has another cover: the order for that may be
 * refused or remain unclear. A component that uses it needs the cover's `assetId` as its key.
 */
export function useCoverWish(articleId: string, { assetId }: Pick<ArticleCover, 'assetId'>) {
  const place = `morvia-cover-wish:v1:${articleId}`
  const mark = `${assetId}:`
  const [wish, setWish] = useState(() => {
    const stored = draftStorage().getItem(place)
    return stored?.startsWith(mark) ? stored.slice(mark.length) : ''
  })
  function change(text: string) {
    setWish(text)
    if (text) draftStorage().setItem(place, mark + text)
    else draftStorage().removeItem(place)
  }
  return [wish, change] as const
}
