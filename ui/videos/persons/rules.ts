import type { MaterialRole, ModelCapabilities } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type {
  PlatformPortraitLook,
  PortraitCatalog,
  PortraitGroup,
  PortraitGroupRequest,
  PortraitPreset,
  PortraitStatus,
} from '#common/creation/persons.ts'
import { statusOf } from '#common/failure.ts'
import type { CommerceBrief, Material } from '#ui/creation/model/form/form.ts'

/** A photo of a person, as screens pass it on; as a reference in a form it also has a role. */
export type PortraitPhoto = Omit<Material, 'role'> & { role?: MaterialRole }

/** The ready-made person that a brief's `presetId` names. */
export type ChosenPreset = PortraitPreset | Pick<PlatformPortraitLook, 'id' | 'name' | 'url'>

/** A person described in words, who is generated with the video. */
export type PersonDescription = Pick<CommerceBrief, 'ethnicity' | 'gender' | 'age' | 'avatarDescription'>

import builtInPerson from '../../../common/assets/photo-edit/beauty.webp'

/** A ready-made person whose picture is part of the program. Older briefs may name it; it isn't offered any more. */
const BUILT_IN = 'ark-beauty-creator'

const statusLabels: Record<PortraitStatus, string> = {
  active: '可用',
  processing: '入库处理中',
  failed: '入库未通过',
  unknown: '回执待核实',
  submitting: '提交待确认',
  awaiting_authorization: '待本人授权',
  expired: '授权链接已过期',
}

export const portraitStatusLabel = (status: string): string =>
  Object.hasOwn(statusLabels, status) ? statusLabels[status as PortraitStatus] : status

/** Whether the person on the photo has given the authorisation. */
export const isPortraitVerified = ({ portrait_id, portrait_status }: Partial<PortraitPhoto>): boolean =>
  Boolean(portrait_id) && portrait_status === 'active'

/** The ready-made people that can be offered. */
export const visiblePortraitPresets = (presets: readonly PortraitPreset[] = []) =>
  presets.filter(({ id, url }) => id !== BUILT_IN && url)

export const portraitPresetImage = ({ id, url }: ChosenPreset): string => (id === BUILT_IN ? builtInPerson : url)

/** Adds the time of arrival, which the countdown needs. */
export const stampPortraitReceipt = (group: PortraitGroup, now = Date.now()): PortraitGroup => ({
  ...group,
  authorization_received_at: now,
})

const isOpen = ({ status }: PortraitGroup) => status === 'awaiting_authorization' || status === 'expired'
const unsettled: readonly string[] = ['submitting', 'unknown', 'awaiting_authorization']

/**
 * The request for a person: the stored one while it may still succeed, so that no person is created twice. `force`
 * replaces it by a new one.
 */
export function choosePortraitGroupRequest(
  stored: PortraitGroupRequest | undefined,
  groups: readonly PortraitGroup[],
  name: string,
  newId: () => string,
  force = false,
): PortraitGroupRequest {
  const made = groups.find(({ id }) => id === stored?.id)
  if (!force && stored && (!made || unsettled.includes(made.status))) return stored
  return { id: newId(), name: name.trim() || '我的形象' }
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
const twoDigits = (count: number) => String(count).padStart(2, '0')

/** How long the person's QR code is still valid, by this machine's clock. */
export function authorizationCountdown(group: PortraitGroup | null | undefined, now: number) {
  if (!group || !isOpen(group)) return { expired: false, text: '' }
  const over = { expired: true, text: '二维码已过期，请刷新二维码' }
  if (group.status === 'expired') return over
  const { authorization_expires_at: until, server_time: asked, authorization_received_at: received } = group
  if (!isFiniteNumber(until) || !isFiniteNumber(asked) || !isFiniteNumber(received))
    return { expired: false, text: '二维码有效期30分钟，使用后失效；如无法打开，请刷新二维码' }
  const elapsed = Math.max(0, (now - received) / 1000)
  const left = Math.max(0, Math.ceil(until - asked - elapsed))
  if (left === 0) return over
  const time = `${twoDigits(Math.floor(left / 60))}:${twoDigits(left % 60)}`
  return { expired: false, text: `二维码剩余有效时间 ${time}，使用后失效` }
}

/** The group's record in the cloud; undefined when the cloud answers that there is nothing new. */
export async function readGroup(
  group: PortraitGroup,
  read: (id: string) => Promise<PortraitGroup>,
): Promise<PortraitGroup | undefined> {
  try {
    return await read(group.id)
  } catch (error) {
    if (statusOf(error) === 409) return undefined
    throw error
  }
}

/** Renews a QR code: `begin` asks for another, unless the person has given the authorisation meanwhile. */
export async function refreshPortraitAuthorization(
  group: PortraitGroup,
  read: (id: string) => Promise<PortraitGroup>,
  begin: () => Promise<void>,
): Promise<PortraitGroup | undefined> {
  if (!isOpen(group)) return group
  const now = (await readGroup(group, read)) ?? group
  if (!isOpen(now)) return now
  await begin()
  return undefined
}

/** The photos with a known URL, by asset id. */
export type PhotoMedia = ReadonlyMap<string, PortraitPhoto>

type AuthorizedPerson = PortraitGroup & { cover: PortraitPhoto; count: number }

/** The authorised people who have a photo to show. */
export const authorizedPortraitPersons = (
  { groups, items }: PortraitCatalog,
  media: PhotoMedia,
): readonly AuthorizedPerson[] =>
  groups.flatMap(group => {
    const isUsable = (item: PortraitCatalog['items'][number]) => item.group_id === group.id && item.status === 'active'
    const photos = items.filter(isUsable).flatMap(({ asset_id }) => media.get(asset_id) ?? [])
    const shown = photos.filter(({ url }) => url)
    return group.status === 'active' && shown[0] ? [{ ...group, cover: shown[0], count: shown.length }] : []
  })

/** The models that refuse recognisable faces of real people in pictures of products and stores. */
const faceless: readonly (string | undefined)[] = ['seed20', 'seed20fast', 'seed20mini', 'seed25']

const warnings: Partial<Record<CreationMode, string>> = {
  store_visit: '门店图请使用不含清晰真人人脸的门头、空间或环境照片。人物出镜请另选已授权数字人或自定义人物。',
  product_oral: '商品图请避免包含清晰真人人脸。人物出镜请另选已授权数字人或自定义人物。',
  product_showcase: '商品图请避免包含清晰真人人脸。人物出镜请另选已授权数字人或自定义人物。',
}

/** The warning of these models, shown below the pictures of a product or store; empty for others. */
export const faceWarning = (mode: CreationMode | null | undefined, capabilities?: Pick<ModelCapabilities, 'id'>) =>
  (mode && faceless.includes(capabilities?.id) && warnings[mode]) || ''
