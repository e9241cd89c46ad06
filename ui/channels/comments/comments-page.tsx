/*
 * Shows one platform's comments at a time and keeps the choice of platform, which must stay within
 * the tabs that the menus allow. The list below it is mounted anew for each platform.
 */
import { useState } from 'react'
import type { CommentPlatform } from '#common/channels/comments.ts'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import { usePageSize } from '#ui/console/shared/lists/record-table.tsx'
import { PageHead, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { PlatformComments } from './platform-comments.tsx'
import { commentPlatforms } from './rules.ts'
import './comments.css'

/** Comments on the shop's notes and videos, with a tab for each platform that the member may see. */
export function CommentsPage({ menus }: { menus: readonly string[] }) {
  const { navigate } = useEditorGuard()
  // Held above the keyed panel, so that the page size survives a change of tab.
  const pageSize = usePageSize()
  const tabs = commentPlatforms.filter(({ menu }) => menus.includes(menu))
  const first = tabs[0]?.platform ?? 'xiaohongshu'
  const [chosen, setChosen] = useState<CommentPlatform>(first)
  const platform = tabs.some(tab => tab.platform === chosen) ? chosen : first
  // Setting state while rendering is fine here, as the condition is false on the next pass. If
  // wx_video is chosen and its menu goes away, platform is xiaohongshu at once and chosen follows;
  // otherwise the old choice would come back with the menu.
  if (platform !== chosen) setChosen(platform)
  return (
    <section className="comments stack" aria-label="评论管理">
      <PageHead title="评论管理" />
      <Tabs
        value={platform}
        className="stack"
        onValueChange={next => navigate(() => setChosen(next as CommentPlatform))}
      >
        <TabList aria-label="评论平台">
          {tabs.map(tab => (
            <Tab key={tab.platform} value={tab.platform}>
              {tab.label}
            </Tab>
          ))}
        </TabList>
        {/* `key` resets filter, page and dialogs for each platform. */}
        <TabPanel key={platform} value={platform} className="stack" tabIndex={-1}>
          <PlatformComments platform={platform} pageSize={pageSize} />
        </TabPanel>
      </Tabs>
    </section>
  )
}
