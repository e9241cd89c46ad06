/*
 * Binds the hand-off functions to the app's live services through one `needs` object, which
 * starting, recording and reopening work share; the mentor chat takes nothing from it.
 */
import { requestWechatGrowth } from '#ui/articles/request.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { draftStorage } from '#ui/creation/workspace/drafts/draft-storage.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { companionOperation } from '../calendar-request.ts'
import { chatWithMentor } from './mentor-chat.ts'
import type { HandOffNeeds } from './needs.ts'
import { createOutputs } from './outputs.ts'
import { createStart } from './start.ts'

/** How a topic becomes work in the program's other parts, and how the work comes back. */
export function createHandOff() {
  const needs: HandOffNeeds = {
    // Looks the bridge up on each call, not once at creation.
    session: () => getDesktopBridge().getSession(),
    operation: companionOperation,
    articles: requestWechatGrowth,
    projects: creationApi,
    workspace: {
      flush: workspaceActions.flush,
      // `openOutput` switches projects through this wrapper; passing the bare action would bypass
      // `leavingProject`.
      selectProject: id => leavingProject(() => workspaceActions.selectProject(id)),
    },
    storage: draftStorage(),
    navigate,
    // Called on `crypto` itself, since a detached `randomUUID` throws.
    newId: () => crypto.randomUUID(),
  }
  // The spread adds `syncOutputs` and `openOutput`.
  return { start: createStart(needs), ...createOutputs(needs), chat: chatWithMentor }
}
