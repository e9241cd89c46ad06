import { isRecord, type PlainRecord } from '#common/checks.ts'
import { isInCloud } from '#common/creation/media.ts'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { WorksItem } from '#common/creation/works.ts'

/** The steps of a digital-human video. */
export const digitalStepRoutes = ['/industry', '/copy', '/voice', '/avatar', '/effects', '/cover', '/publish'] as const

/** Steps that only make sense in a digital-human project. */
export const copyAndVoiceRoutes: readonly string[] = digitalStepRoutes.slice(0, 4)

const routesWithoutProject = ['/ai-customer', '/private-conversion', '/my-context'] as const

/**
 * Screens that need no project and hold in the page itself what is typed there. Opening a project would remount them, so
 * the first one waits until they are left.
 */
export const postponesFirstProject = (route: string) =>
  routesWithoutProject.some(each => each === route) || /^\/(ip-companion|wechat-growth|poster)\//.test(route)

/** The first screen of each creation mode. */
export const creationModeRoutes = {
  heartfelt: '/heartfelt',
  digital: '/industry',
  motion: '/replica',
  omni: '/replica',
  creative: '/creative',
  live: '/live',
  product_oral: '/product-video',
  product_showcase: '/product-video',
  store_visit: '/store-visit',
} as const satisfies Record<CreationMode, string>

/** The screen on which a project of each mode is reopened by default. */
export const reopenRoutes: Readonly<Record<CreationMode, string>> = { ...creationModeRoutes, digital: '/copy' }

/** The screen on which a project gets its source video. */
export function sourceRouteFor(
  { mode, draft, outputs }: Pick<CreationProject, 'mode' | 'draft' | 'outputs'>,
  isDubbed: boolean,
) {
  if (mode === 'digital') return isDubbed ? '/avatar' : '/voice'
  if (mode === 'heartfelt') return '/heartfelt-make'
  const isOrdered = draft.videoIntent !== undefined || outputs.some(({ role }) => role === 'source')
  return mode !== 'live' && isOrdered ? '/creation-result' : creationModeRoutes[mode]
}

type Reopened = Pick<CreationProject, 'id' | 'mode' | 'draft' | 'source'>

/** The screen on which a project was left; undefined when there is no project to open. */
export function reopenRouteFor(
  id: string,
  projects: readonly Reopened[],
  work?: Pick<WorksItem, 'id' | 'mode'>,
): string | undefined {
  const known = projects.find(project => project.id === id)
  const mode = known?.mode ?? (work?.id === id ? work.mode : undefined)
  if (!mode) return undefined
  const draft = known?.draft ?? {}
  const partOf = (name: string): PlainRecord => (isRecord(draft[name]) ? draft[name] : {})
  if (mode === 'digital') {
    const { lastStep } = partOf('digitalProject')
    const step = digitalStepRoutes.find(route => route === lastStep)
    const isPackaging = step !== undefined && !copyAndVoiceRoutes.includes(step)
    const source = known?.source
    const isFilmed = source?.kind === 'video' && isInCloud(source)
    // Made by the business helper or on another computer: the project has the video, but not its copy.
    if (isFilmed && !isPackaging && !String(partOf('workflow').copy ?? '').trim()) return '/effects'
    if (step) return step
  }
  if (isCommerceMode(mode) && draft.commerceDirector && draft.commerceStep === 2) return '/commerce-director'
  if (mode === 'heartfelt' && partOf('heartfelt').confirmedText) return '/heartfelt-make'
  return Object.hasOwn(reopenRoutes, mode) ? reopenRoutes[mode] : undefined
}

/** The project to open at the start, or the mode of the one to create. */
export function projectToOpen(
  route: string,
  projects: readonly CreationProject[],
  selectedId: string | null,
): CreationProject | { create: 'heartfelt' | 'digital' } {
  const selected = projects.find(({ id }) => id === selectedId)
  const ofMode = (mode: 'heartfelt' | 'digital') =>
    (selected?.mode === mode ? selected : projects.find(project => project.mode === mode)) ?? { create: mode }
  if (route === '/heartfelt' || route === '/heartfelt-make') return ofMode('heartfelt')
  return selected && !copyAndVoiceRoutes.includes(route) ? selected : ofMode('digital')
}
