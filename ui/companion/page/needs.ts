/*
 * Gathers what the companion page needs from its window, namely the desktop bridge, the calendar
 * operation, the mentor and the cloud, into one object. The page gets them as a parameter, so a
 * test can hand it others instead.
 */
import type { SessionScope } from '#common/account.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { companionOperation } from '../calendar-request.ts'
import { createHandOff } from '../hand-off/index.ts'
import { requestMentorAnalysis } from '../mentor-client/analysis.ts'
import { companionRecords } from '../mentor-client/ask-once.ts'
import { topicMentor } from '../mentor-client/topic-generator.ts'
import type { CompanionNeeds } from './companion-page.ts'

/** What the page works with in the program's window. */
export const companionNeeds = (scope: SessionScope | null, isWorkspaceIdle: () => boolean): CompanionNeeds => ({
  scope,
  // Looks up the bridge at each call instead of keeping one, so this entry needs none before it is
  // first used.
  session: () => getDesktopBridge().getSession(),
  operation: companionOperation,
  readContext: () => getDesktopBridge().readMyContext(),
  newId: () => crypto.randomUUID(),
  mentor: topicMentor,
  handOff: createHandOff(),
  diagnosis: {
    cloud: callCloud,
    records: companionRecords,
    analyse: analysis => requestMentorAnalysis(getDesktopBridge(), analysis, { storage: companionRecords() }),
  },
  isWorkspaceIdle,
  flush: workspaceActions.flush,
})
