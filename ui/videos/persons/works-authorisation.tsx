import { useEffect, useState } from 'react'
import { isRecord } from '#common/checks.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { type CreationForm, creationFormDefaults, type Material } from '#ui/creation/model/form/form.ts'
import { applyPortraitAuthorization, videoIntentOf } from '#ui/creation/model/form/intents.ts'
import { reopenRouteFor } from '#ui/creation/model/projects/routes.ts'
import { type AuthorisationNote, authorisation } from '#ui/creation/works/actions/work-actions.ts'
import { isSignedIn } from '#ui/creation/works/downloads/downloads.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import type { WorkspaceOperations } from '#ui/creation/workspace/projects/projects.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { PortraitLibraryDialog } from './library/portrait-library-dialog.tsx'
import type { PortraitPhoto } from './rules.ts'

const formOf = ({ draft: { form } }: CreationProject): Partial<CreationForm> => (isRecord(form) ? form : {})

/**
 * Puts an authorised photo into the draft of a work that failed without it. Returns false when another video was
 * ordered since, which has to be looked at first.
 */
export async function applyToWork(
  project: CreationProject,
  { jobId }: Pick<AuthorisationNote, 'jobId'>,
  photo: PortraitPhoto,
  { patchDraft, flush }: Pick<WorkspaceOperations, 'patchDraft' | 'flush'>,
): Promise<boolean> {
  const intent = videoIntentOf(project)
  // An order without a job's id may have been accepted all the same.
  if (intent && intent.jobId !== jobId) return false
  const form = formOf(project)
  const { refs } = applyPortraitAuthorization({ ...creationFormDefaults(), refs: form.refs ?? [] }, photo)
  patchDraft({ form: { ...form, refs }, videoIntent: null, generationFailure: null }, project.id)
  await flush()
  return true
}

/** The pictures with fresh URLs; those that can't be renewed stay as they are. */
function useFreshPhotos(refs: readonly Material[]): readonly PortraitPhoto[] {
  const [photos, setPhotos] = useState<readonly PortraitPhoto[]>(() => refs.map(ref => ({ ...ref, url: undefined })))
  const [wanted] = useState(refs)
  useEffect(() => {
    let isThere = true
    const renewed = wanted.map(ref =>
      cloudApi.media(ref.id).then(
        ({ url }) => ({ ...ref, url }),
        () => ref,
      ),
    )
    void Promise.all(renewed).then(found => isThere && setPhotos(found))
    return () => {
      isThere = false
    }
  }, [wanted])
  return photos
}

/** Authorises the people in a work that failed without it. The work's project is the open one. */
export function WorksAuthorisation({ note }: { note: AuthorisationNote }) {
  const { store, operations } = useWorkspaceStore()
  const opened = store.read().active
  const photos = useFreshPhotos((opened && formOf(opened).refs) ?? [])
  // Reset on unmount, so that the dialog doesn't open again at the next visit.
  useEffect(() => () => authorisation.set({ note: null }), [])

  async function take(photo: PortraitPhoto) {
    const project = store.read().active
    if (project?.id !== note.projectId) return
    try {
      const isApplied = await applyToWork(project, note, photo, operations)
      if (!isSignedIn(note)) return
      if (!isApplied) return void toast.info('当前已有新生成请求，请先查看该任务；已完成的本人授权会保留')
      const route = reopenRouteFor(project.id, [project])
      toast.success('形象已授权并通过照片校验，请返回编辑后重新生成', {
        action: route ? { label: '返回编辑', run: () => void navigate({ to: route }) } : undefined,
      })
    } catch (error) {
      if (isSignedIn(note)) toast.error(cleanBridgeError(error, '形象保存未完成'))
    }
  }

  return (
    <PortraitLibraryDialog
      open
      onOpenChange={open => open || authorisation.set({ note: null })}
      authorizationOnly
      photos={photos}
      onSelect={take}
    />
  )
}
