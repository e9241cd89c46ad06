/*
 * Offers to send the open article to the platform, and renders nothing without an article or while
 * it has no blocks.
 */
import { Send } from 'lucide-react'
import { Button } from '#ui/kit/parts/index.ts'
import { useArticle, useGrowth, usePlatform } from '../page/context.ts'
import { isBusy } from '../tasks/rules.ts'

/** The next step of an article that has a text. */
export function SyncButton() {
  const { syncArticle } = usePlatform()
  const has = useArticle(article => article !== null && article.blocks.length > 0)
  const syncing = useGrowth(state => state.platformBusy)
  // Disables the button during a generation, whereas a running sync shows it as busy.
  const writing = useGrowth(isBusy)
  if (!has) return null
  return (
    <Button size="sm" busy={syncing} disabled={writing} onClick={syncArticle}>
      <Send className="icon" />
      同步到微信
    </Button>
  )
}
