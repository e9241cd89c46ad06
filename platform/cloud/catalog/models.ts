/*
 * Lists the video models with their defaults and limits, and assigns them to the modes of
 * creation. A mode refers to models by id, and the first id after the mode's name becomes its
 * default, so reordering a row changes that default. Renaming an id here means changing it in
 * those rows too.
 */
import type { CreationModel, ModelCatalog } from '#common/creation/models.ts'

const resolutions = ['480P', '720P', '1080P']
/**
 * One array shared by two models, seedance and happyhorse; the Kling entries list their own
 * shorter sets.
 */
const ratios = ['9:16', '16:9', '1:1', '3:4', '4:3']
/**
 * Whole seconds from 3 up to and including the limit: 15 gives 13 entries, 3 to 15. A limit of 2
 * or less gives an empty list.
 */
const secondsUpTo = (most: number) => Array.from({ length: most - 2 }, (_, index) => index + 3)

type NamedModel = CreationModel & { name: string }

/**
 * Nothing here derives this from the models, so editing them leaves it as it is until someone
 * changes it too.
 */
export const CATALOG_REVISION = '2026-12-1'

/** The video models. Snapshots of their jobs contain the `name`. */
export const models: readonly NamedModel[] = [
  {
    id: 'seedance',
    name: 'Seedance 2.5',
    defaults: { resolution: '720P', duration: 10, ratio: '9:16' },
    capabilities: {
      type: 'video',
      id: 'seed25',
      adapter: 'seedance',
      family: 'seedance',
      audio: 'toggle',
      lastFrame: true,
      resolutions,
      durations: secondsUpTo(15),
      ratios,
      commerceDurations: [10, 12, 15],
      promptLimit: 2000,
      imageLimit: 9,
      videoImageLimit: 9,
      commerceImageLimit: 9,
      imageMaxMB: 10,
      videoMinDuration: 3,
      videoMaxDuration: 15,
      videoMaxMB: 100,
      roleGuidance: { person: '人物形象', product: '产品外观', background: '场景环境' },
    },
  },
  {
    id: 'kling_omni',
    name: 'Kling Omni',
    defaults: { resolution: '1080P', duration: 5, ratio: '9:16' },
    capabilities: {
      type: 'video',
      adapter: 'kling_omni',
      family: 'kling',
      audio: 'toggle',
      lastFrame: true,
      resolutions: ['720P', '1080P'],
      durations: secondsUpTo(15),
      ratios: ['9:16', '16:9', '1:1'],
      promptLimit: 2500,
      shotPromptLimit: 512,
      imageLimit: 7,
      videoImageLimit: 4,
      imageMaxMB: 10,
      videoMinDuration: 3,
      videoMaxDuration: 10,
      videoMaxMB: 200,
    },
  },
  {
    id: 'kling_motion',
    name: 'Kling Motion',
    defaults: { resolution: '720P', duration: 10, ratio: '9:16' },
    capabilities: {
      type: 'video',
      adapter: 'kling_motion',
      family: 'kling',
      audio: 'reference',
      resolutions: ['720P', '1080P'],
      durations: secondsUpTo(30),
      ratios: ['9:16', '16:9', '1:1'],
      promptLimit: 2500,
      imageLimit: 1,
      imageMaxMB: 10,
      videoMinDuration: 3,
      videoMaxDuration: 30,
      videoMaxMB: 100,
      motionPrompt: '保持人物与画面稳定。',
    },
  },
  {
    id: 'happyhorse',
    name: 'HappyHorse',
    defaults: { resolution: '720P', duration: 5, ratio: '9:16' },
    capabilities: {
      type: 'video',
      adapter: 'happyhorse',
      family: 'happyhorse',
      audio: 'native',
      resolutions: ['720P', '1080P'],
      durations: secondsUpTo(15),
      ratios,
      promptLimit: 2500,
      imageLimit: 1,
      imageMaxMB: 10,
    },
  },
]

/** The models for each mode of creation, the default first. */
export const scenes: ModelCatalog['scenes'] = (
  [
    ['creative', 'seedance', 'kling_omni', 'happyhorse'],
    ['motion', 'kling_motion', 'seedance'],
    ['omni', 'seedance', 'kling_omni'],
    ['product_oral', 'seedance'],
    ['product_showcase', 'seedance'],
    ['store_visit', 'seedance'],
  ] as const
).map(([id, ...allowed]) => ({ id, allowed, default_model: allowed[0] }))
