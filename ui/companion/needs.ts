/*
 * Wires the companion page to the desktop bridge, the cloud, the workspace and the mentor. The
 * page receives one object of functions, and the hand-off gets a similar one of its own, from
 * which its start and output functions are built.
 */
import type { SessionScope } from '#common/account.ts'
import { requestWechatGrowth } from '#ui/articles/request.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { draftStorage } from '#ui/creation/workspace/projects/crash-safe-storage.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { companionOperation } from './calendar-request.ts'
import { chatWithMentor, createOutputs, createStart, type HandOffNeeds } from './hand-off.ts'
import { requestMentorAnalysis } from './mentor-client/analysis.ts'
import { companionRecords } from './mentor-client/ask-once.ts'
import { topicMentor } from './mentor-client/topic-generator.ts'
import type { CompanionNeeds } from './page/companion-page.ts'

/** The page's real dependencies; unit tests use those of fixture.ts. */
export const companionNeeds = (scope: SessionScope | null, isWorkspaceIdle: () => boolean): CompanionNeeds => ({
  scope,
  // Looks the bridge up at each call, so building the needs doesn't touch it yet.
  session: () => getDesktopBridge().getSession(),
  operation: companionOperation,
  readContext: () => getDesktopBridge().readMyContext(),
  // Wrapped because randomUUID throws when it is called detached from crypto.
  newId: () => crypto.randomUUID(),
  mentor: topicMentor,
  handOff: createHandOff(),
  diagnosis: {
    cloud: callCloud,
    records: companionRecords,
    // Fetches the bridge and the records when an analysis is ordered, not when the page is
    // created.
    analyse: analysis => requestMentorAnalysis(getDesktopBridge(), analysis, { storage: companionRecords() }),
  },
  isWorkspaceIdle,
  flush: workspaceActions.flush,
})

/** Joins the hand-off to the articles, the projects and the mentor. */
function createHandOff() {
  const needs: HandOffNeeds = {
    session: () => getDesktopBridge().getSession(),
    operation: companionOperation,
    articles: requestWechatGrowth,
    projects: creationApi,
    workspace: {
      flush: workspaceActions.flush,
      // The switch runs inside leavingProject, so a hand-off that changes the project goes through
      // the same step for the way back.
      selectProject: id => leavingProject(() => workspaceActions.selectProject(id)),
      whileOpening: workspaceActions.whileOpening,
    },
    storage: draftStorage(),
    navigate,
    newId: () => crypto.randomUUID(),
  }
  // Both factories get the same needs, so starting a work and reading its results share one
  // storage and one workspace.
  return { start: createStart(needs), ...createOutputs(needs), chat: chatWithMentor }
}
