/*
 * Builds small valid models, materials and forms for tests. Each builder spreads the caller's
 * changes over its defaults, so a test names just what matters to it.
 */
import type { CreationModel, MaterialRole, ModelCapabilities, ModelCatalog } from '#common/creation/models.ts'
import { type CreationForm, creationFormDefaults, type Material, type ReferenceVideo } from './form.ts'

/**
 * `form.test.ts` relies on the full lists: it expects a scene to narrow these resolutions and
 * durations.
 */
const usual: ModelCapabilities = {
  adapter: 'seedance',
  family: 'seedance',
  audio: 'toggle',
  promptLimit: 500,
  imageLimit: 4,
  resolutions: ['480P', '720P', '1080P'],
  durations: [5, 10, 15],
  ratios: ['9:16', '16:9', '1:1'],
}

/**
 * The id stays `seedance` whatever the capabilities are, so the catalog sets its own ids
 * afterwards.
 */
export const modelWith = (more: Partial<ModelCapabilities> = {}): CreationModel => ({
  id: 'seedance',
  capabilities: { ...usual, ...more },
})

/**
 * There is no `live` scene, which lets a test ask for an unknown one.
 */
export const catalog: ModelCatalog = {
  models: [
    modelWith(),
    { ...modelWith({ family: 'happyhorse' }), id: 'happyhorse' },
    { ...modelWith({ adapter: 'kling_omni', family: 'kling' }), id: 'kling_omni' },
  ],
  scenes: [
    { id: 'creative', allowed: ['seedance', 'happyhorse'] },
    { id: 'product_oral', allowed: ['seedance', 'happyhorse'] },
    { id: 'omni', allowed: ['seedance', 'kling_omni'] },
  ],
}

/**
 * The id doubles as the name.
 */
export const picture = (id: string, role: MaterialRole, more: Partial<Material> = {}): Material => ({
  id,
  role,
  name: id,
  width: 1080,
  height: 1920,
  size: 1000,
  format: 'jpeg',
  ...more,
})

export const referenceVideo = (more: Partial<ReferenceVideo> = {}): ReferenceVideo => ({
  id: 'video',
  name: '参考.mp4',
  duration: 10,
  width: 1080,
  height: 1920,
  format: 'mp4,mov',
  ...more,
})

export const formWith = (more: Partial<CreationForm> = {}): CreationForm => ({
  ...creationFormDefaults(modelWith()),
  prompt: '一杯热茶',
  ...more,
})
