/*
 * Connects the page to settings, saved files, previews, project media and workflow drafts. Most
 * channels hand the call straight to a service method. The others combine services: a saved
 * artifact is also reported to the saving service, and removing project media also updates the
 * poster work. Workflow drafts are read and written only under the id of the user who is signed in
 * at that moment.
 */
import { isId } from '#common/checks.ts'
import type { Services } from '../services.ts'
import type { Handlers } from './guard.ts'

type FileServices = Pick<
  Services,
  | 'settings'
  | 'saving'
  | 'generatedDownloads'
  | 'projectMedia'
  | 'posterService'
  | 'previewMedia'
  | 'brandImages'
  | 'templatePreviews'
  | 'workflowDrafts'
>

/** Settings, saving, and everything that is kept on this machine. */
export function fileChannels({
  services,
  currentOwner,
}: {
  services: FileServices
  /** The signed-in user's id. */
  currentOwner(): string | undefined
}) {
  const { settings, saving, generatedDownloads, projectMedia, posterService } = services

  // Compares the owner named by the page with the current one on every call, so a page still
  // showing the previous account can't reach the drafts of the next.
  const currentWorkflowOwner = (ownerId: unknown): string => {
    // The string check matters when nobody is signed in: a missing ownerId would otherwise equal
    // the undefined current owner.
    if (typeof ownerId !== 'string' || ownerId === '' || ownerId !== currentOwner())
      throw new Error('登录账号已变化，请重新打开工作区')
    return ownerId
  }

  return {
    'dovrel:get-settings': settings.readSettings,
    'dovrel:save-settings': settings.saveSettings,
    'dovrel:choose-directory': settings.chooseDirectory,
    'dovrel:download-directory': settings.downloadDirectory,
    'dovrel:open-download-directory': settings.openDownloadDirectory,
    'dovrel:open-file': saving.openFile,
    'dovrel:save-file': saving.saveFile,
    'dovrel:download': saving.download,
    'dovrel:open-path': saving.openPath,
    'dovrel:save-generated-artifact': async request => {
      const saved = await generatedDownloads.save(request)
      // Runs only after save has succeeded, so a failed save reports no path.
      saving.addOpenedPath(saved.path)
      return saved
    },
    'dovrel:saved-artifacts': generatedDownloads.local,

    'dovrel:preview-media': services.previewMedia.get,
    'dovrel:brand-image': services.brandImages.get,
    'dovrel:template-preview': services.templatePreviews.get,
    'dovrel:project-media': projectMedia.local,
    'dovrel:archive-project-media': async ({ ownerId, assetId, kind }) => {
      // Looks up a single id, so the first element is the copy, or undefined when there is none.
      const find = async () => (await projectMedia.local({ ownerId, ids: [assetId] }))[0]
      const kept = await find()
      if (kept) return { url: kept.url }
      // Reached only when no local copy exists, so archiving the same asset twice doesn't save it
      // again. The lookup is then repeated, because the URL comes from the local copy and not from
      // the result of save.
      await projectMedia.save({ ownerId, artifactId: assetId, kind, automatic: false })
      const saved = await find()
      if (!saved) throw new Error('工程媒体未能保存，请重试')
      return { url: saved.url }
    },
    'dovrel:remove-project-media': async ({ ownerId, projectId, ids }) => {
      // Checked before the removal, since an invalid id would otherwise be noticed only after
      // files were gone.
      if (!isId(projectId)) throw new Error('工程编号无效')
      const removed = await projectMedia.remove({ ownerId, ids })
      // Comes second, so the work keeps its references when the removal rejects. The page gets the
      // result of the removal, but only once this step has succeeded too.
      await posterService.execute({ action: 'remove-work', project_id: projectId, asset_ids: ids }, { owner: ownerId })
      return removed
    },
    'dovrel:workflow-read': async input => services.workflowDrafts.read(currentWorkflowOwner(input?.ownerId)),
    'dovrel:workflow-write': async input =>
      services.workflowDrafts.write(currentWorkflowOwner(input?.ownerId), input.state),
  } satisfies Partial<Handlers>
}
