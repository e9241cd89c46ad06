import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import type { PortraitGroupRequest, PortraitLookRequest } from '#common/creation/persons.ts'

/** What was asked of the cloud for a person or a photo stands in the project's draft, so that nothing is made twice. */

export const storedGroupRequest = ({ commercePortraitRequest: request }: PlainRecord) =>
  isRecord(request) && isId(request.id) && typeof request.name === 'string'
    ? (request as PortraitGroupRequest)
    : undefined

export const storedLookRequest = ({ commercePortraitUpload: request }: PlainRecord) =>
  isRecord(request) && isId(request.id) && typeof request.group_id === 'string' && typeof request.name === 'string'
    ? (request as PortraitLookRequest)
    : undefined
