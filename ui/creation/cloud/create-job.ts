/*
 * Builds the function that orders a job and binds it to the real bridge, cloud call and template
 * catalog. An order is first addressed, then sent, and sent a second time only if the cloud wants
 * a beautified portrait and the request has what that takes. Both calls use the caller's key and
 * the same path.
 */
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { CloudBody } from '#common/cloud/contract.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type CloudCall, CloudCallError } from '#ui/kit/cloud/request.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { parsePackagingTemplateCatalog } from '../model/templates/catalog.ts'
import {
  buildStandardPackagingApply,
  checkPackagingSelection,
  type StandardPackagingOrder,
} from '../model/templates/standard-requests.ts'
import { signedIn } from './account.ts'
import { callCloud } from './call-cloud.ts'

type JobNeeds = {
  bridge(): Pick<DovrelDesktop, 'getSession' | 'portraitPrepare'>
  call: CloudCall
  packagingTemplates(): Promise<readonly PackagingTemplate[]>
}

type JobOrder = CloudBody<'POST', '/v1/jobs'>
type Order = { path: '/v1/jobs'; body: JobOrder } | StandardPackagingOrder

/** Orders jobs. The caller keeps the key: a repeated call with it is the same order. */
export function createJobSender({ bridge, call, packagingTemplates }: JobNeeds) {
  /** Where an order goes, and in which form. */
  async function addressed(body: JobOrder): Promise<Order> {
    const plain = { path: '/v1/jobs', body } as const
    if (body.packaging_template === undefined) return plain
    // The inputs are checked along with the id, so a template order is refused here before it
    // costs a cloud order.
    const { packaging_template: id, packaging_inputs: inputs } = body
    const template = checkPackagingSelection(await packagingTemplates(), id, inputs)
    return template.standard ? buildStandardPackagingApply(template, body) : plain
  }

  /** The video with the portrait beautified on this machine, as a new asset. */
  async function preparedPortrait({ reference_id, portrait_config }: PlainRecord): Promise<string> {
    const unfinished = (error?: unknown) => {
      const message = cleanBridgeError(error, '本地人像美化未完成')
      return new CloudCallError({ status: 422, code: 'PORTRAIT_PREPARATION_FAILED', message })
    }
    const prepared = await bridge()
      .portraitPrepare({ assetId: String(reference_id), config: portrait_config })
      .catch(error => {
        // Rethrown as a `CloudCallError`, so a failure on this machine reaches the caller in the
        // same form as one from the cloud.
        throw unfinished(error)
      })
    const id = isRecord(prepared) && prepared.assetId
    if (typeof id !== 'string' || id === '') throw unfinished()
    return id
  }

  return async (
    request: JobOrder,
    key: string,
    onPortraitPreparing?: (preparing: boolean) => void,
  ): Promise<GenerationJob> => {
    const account = await signedIn(() => bridge().getSession())
    // Both helpers wait on outside work during which the user may sign in elsewhere, so they run
    // through the account read above.
    const own = account.bind({ addressed, preparedPortrait })
    // Kept outside the `try`: a refused template is no answer from the cloud and must not lead to
    // a portrait.
    const { path, body } = await own.addressed(request)
    try {
      return await call('POST', path, body, key)
    } catch (error) {
      const needsPortrait = error instanceof CloudCallError && error.code === 'PORTRAIT_PREP_REQUIRED'
      if (!needsPortrait || !request.portrait_config || !request.reference_id) throw error
    }
    // Reported only once a preparation is certain, so an order accepted at the first call never
    // triggers the callback.
    onPortraitPreparing?.(true)
    const portrait = await own.preparedPortrait(request).finally(() => onPortraitPreparing?.(false))
    // The spread keeps all fields of the first order and adds one, leaving `request` and `body`
    // themselves untouched.
    return call('POST', path, { ...body, portrait_asset_id: portrait }, key)
  }
}

export const packagingTemplates = async () =>
  parsePackagingTemplateCatalog(await callCloud('GET', '/v1/packaging-templates'))

export const createJob = createJobSender({ bridge: getDesktopBridge, call: callCloud, packagingTemplates })
