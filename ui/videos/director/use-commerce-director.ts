import { useEffect, useState } from 'react'
import { pause } from '#common/waiting.ts'
import { signedIn } from '#ui/creation/cloud/account.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { askToGiveUp, giveUpRequest } from '#ui/creation/cloud/give-up.ts'
import { directorFingerprint, isPlannedFor } from '#ui/creation/model/form/director.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { createCommerceDirector, type DirectorNeeds } from './controller.ts'
import { isPlanning } from './plan.ts'

const askToGiveUpPlan = () =>
  askToGiveUp('会先再查询一次，写好的脚本将直接显示。还没写好的不再等待，重新策划会另外计费。')

const underWay: DirectorNeeds['underWay'] = new Map()

/** The plan of the open project's video; `editor` holds the form that it is made for. */
export function useCommerceDirector(editor: CreationGeneration) {
  const session = useSession()
  const mode = useWorkspaceValue('mode')
  const { store, operations } = useWorkspaceStore()
  const latest = useLatest({ session, editor })
  const [controller] = useState(() =>
    createCommerceDirector({
      snapshot: () => latest.current.session,
      project: () => store.read().active,
      form: editor.readForm,
      model: () => latest.current.editor.model,
      update: editor.update,
      patchDraft: operations.patchDraft,
      flush: operations.flush,
      api: {
        directorResult: creationApi.directorResult,
        // The request may be sent after unmount, when this page no longer hears of a change of account.
        async director(request, key) {
          const { user, generation } = latest.current.session
          await signedIn(getDesktopBridge().getSession, { expected: { ownerId: user?.id ?? '', generation } })
          return creationApi.director(request, key)
        },
      },
      underWay,
      complain: toast.error,
      uuid: () => crypto.randomUUID(),
      pause,
    }),
  )
  useEffect(() => controller.open(), [controller])

  const { draft, sending, isLate } = useStore(controller.store)
  return {
    draft,
    source: directorFingerprint(mode, editor.form),
    /** The form has changed since the script was planned. */
    stale: draft !== null && !isPlannedFor(draft.source, mode, editor.form),
    planning: isPlanning(draft),
    /** The wait for the plan has become long: the user is offered to give it up. */
    late: isLate && !sending,
    query: controller.query,
    plan: controller.plan,
    giveUp: () => giveUpRequest(askToGiveUpPlan, controller.giveUp),
    edit: controller.edit,
    restorePrevious: controller.restorePrevious,
  }
}

export type CommerceDirector = ReturnType<typeof useCommerceDirector>
