import { isRecord } from '#common/checks.ts'
import { isGone } from '#common/failure.ts'
import { type CloudCall, CloudCallError, requestCloud } from '#ui/kit/cloud/request.ts'

/** The window's event that the cloud has refused something for a project because it was deleted; `detail` is its id. */
export const PROJECT_DELETED = 'morvia-project-deleted'

const ofProject = /^\/v1\/creation\/projects\/([0-9a-f]{32})(\/source)?$/

/** Whether a project is gone. Any other failure leaves that open. */
const isDeleted = (id: string) => requestCloud('GET', `/v1/creation/projects/${id}`).then(() => false, isGone)

/** Makes a call tell when it fails because its project was deleted, on another computer. */
export const withDeletedProjectsNoticed = (call: CloudCall, isProjectDeleted = isDeleted): CloudCall =>
  (async (...request: Parameters<CloudCall>) => {
    try {
      return await call(...request)
    } catch (error) {
      if (!isGone(error)) throw error
      const [method, path, body] = request as [string, string, unknown?]
      const [, named, isSource] = ofProject.exec(path) ?? []
      const id = named ?? (isRecord(body) ? body.project_id : undefined)
      const isItself = named !== undefined && !isSource
      if (typeof id !== 'string' || !(isItself || (await isProjectDeleted(id)))) throw error
      window.dispatchEvent(new CustomEvent(PROJECT_DELETED, { detail: id }))
      if (method === 'GET') throw error
      throw new CloudCallError({ status: 404, message: '这个项目已在其他设备上删除' })
    }
  }) as CloudCall
