import type { DefaultSettings } from '#common/creation/default-settings.ts'
import { type BrandAsset, isInCloud, type MediaAsset } from '#common/creation/media.ts'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import { applyCoverDefaults, applyEffectDefaults } from '../model/default-settings.ts'
import { coverJobBody, demand, effectsJobBody, hasOwnCover, voiceJobBody } from '../model/requests/bodies.ts'
import { effectivePackagingInputSchema } from '../model/templates/input-schema.ts'
import { requireUsablePackagingTemplate } from '../model/templates/standard-requests.ts'
import type { SpeechCapabilityState } from '../model/voice/profiles.ts'
import { PICTURE_GONE, picturesOfCover } from '../model/workflow/cover-document.ts'
import { invalidate } from '../model/workflow/invalidation.ts'
import type { WorkflowArtifact, WorkflowState } from '../model/workflow/state.ts'
import { anyMusic } from '../orders/any-music.ts'

export type QuickSettingsNeeds = {
  speech(): SpeechCapabilityState
  assets(): Promise<readonly MediaAsset[]>
  brandAssets(): Promise<{ items: readonly BrandAsset[] }>
  localizeMedia<Value>(value: Value): Promise<Value>
  defaultSettings(): Promise<DefaultSettings>
  packagingTemplates(): Promise<readonly PackagingTemplate[]>
}

/** The current version of the chosen template. Fails when the template has changed since it was chosen. */
async function packagingFields(state: WorkflowState, needs: QuickSettingsNeeds): Promise<Partial<WorkflowState>> {
  if (!state.packagingTemplate) return {}
  const templates = await needs.packagingTemplates()
  demand(templates.length > 0, '当前服务尚未提供可用的网感包装模板')
  const template = requireUsablePackagingTemplate(templates, state.packagingTemplate)
  const hash = template.standard?.content_sha256
  const chosen = state.packagingContentSha256
  demand(!chosen || chosen === hash, '所选模板已更新，请重新选择并确认效果')
  return { packagingContentSha256: hash, packagingInputSchema: effectivePackagingInputSchema(template) }
}

/** Checks that music, voice and person still exist, and picks random music where none was chosen. */
async function checkAssets(
  { bgm, bgmId, packagingTemplate, voiceId, avatarId }: WorkflowState,
  needs: QuickSettingsNeeds,
): Promise<Partial<WorkflowState>> {
  const assets = await needs.assets()
  const has = (kind: string, id?: string) =>
    assets.some(asset => asset.kind === kind && asset.id === id && isInCloud(asset))
  const music = bgm && !bgmId && !packagingTemplate ? await anyMusic(assets, needs.localizeMedia) : {}
  demand(has('voice', voiceId), '请选择仍可用的音色')
  demand(has('avatar', avatarId), '请选择当前模式下仍可用的数字人形象')
  demand(!bgm || !bgmId || has('music', bgmId), '请选择仍可用的背景音乐')
  return music
}

/**
 * Fails when the cover would be ordered with a picture that was deleted or replaced since it was chosen. The cloud keeps
 * such pictures for the works that use them, so it wouldn't refuse the order.
 */
export async function checkCoverPictures(
  state: WorkflowState,
  needs: Pick<QuickSettingsNeeds, 'assets' | 'brandAssets'>,
): Promise<void> {
  const pictures = picturesOfCover(state)
  if (pictures.length === 0) return
  const [assets, { items }] = await Promise.all([needs.assets(), needs.brandAssets()])
  const known = [...assets.map(({ id }) => id), ...items.map(({ asset_id }) => asset_id)]
  demand(
    pictures.every(id => known.includes(id)),
    PICTURE_GONE,
  )
}

/** Builds the later orders in advance, so that missing settings are found before anything is paid for. */
function checkOrders(state: WorkflowState): void {
  const avatar: WorkflowArtifact = {
    id: 'configuration-only',
    kind: 'avatar',
    label: '',
    demo: false,
    downloadable: false,
    createdAt: '',
    snapshot: {},
  }
  const made = { ...state, title: '配置验证', artifacts: { avatar } }
  effectsJobBody(made)
  coverJobBody(made)
}

/** The complete settings of a one-click video. Fails with a message for the user when something is missing. */
export async function quickVideoSettings(
  draft: WorkflowState,
  mode: WorkflowState['effectsMode'],
  needs: QuickSettingsNeeds,
): Promise<WorkflowState> {
  const isAuto = mode === 'auto'
  const defaults = isAuto || !hasOwnCover(draft) ? await needs.defaultSettings() : undefined
  const state: WorkflowState = {
    ...invalidate(draft, 'quickVideoOrdered'),
    copyHistory: [],
    pip: false,
    effectsMode: mode,
    packagingTemplate: isAuto ? '' : draft.packagingTemplate,
    // Otherwise the cover screen would apply the account's default cover, and the run would stop: its settings have changed.
    coverDefaultsApplied: true,
    ...(defaults && { ...(isAuto && applyEffectDefaults(defaults)), ...applyCoverDefaults(defaults) }),
  }
  demand(state.copy.trim(), '请先填写文案')
  demand(state.avatarMode !== 'image', '图片数字人请先完成配音，再到数字人页面生成')
  voiceJobBody(state, needs.speech())
  const packaged = { ...state, ...(await packagingFields(state, needs)) }
  const settings = { ...packaged, ...(await checkAssets(packaged, needs)) }
  checkOrders(settings)
  return settings
}
