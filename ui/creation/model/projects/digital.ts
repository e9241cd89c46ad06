import type { DovrelDesktop } from '#common/bridge/index.ts'
import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { hasExpired } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { WorkflowState } from '../workflow/state.ts'

type AvatarMode = WorkflowState['avatarMode']

export const avatarModeLabel = (mode: AvatarMode) => (mode === 'image' ? '图片数字人' : '免训练数字人')

/** The name of a new digital-human project. */
export const digitalProjectName = (mode: AvatarMode, now: Date) => {
  const parts = { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const
  return `${avatarModeLabel(mode)} ${now.toLocaleString('zh-CN', parts)}`
}

/** The first draft of a digital-human project, with the `spokenPartOf` another one. */
export const digitalProjectDraft = (avatarMode: AvatarMode, spoken: PlainRecord = {}) => ({
  digitalProject: { avatarMode, lastStep: '/copy' },
  workflow: { ...spoken, avatarMode },
})

export const digitalProjectAvatarMode = ({ draft }: Pick<CreationProject, 'draft'>): AvatarMode =>
  isRecord(draft.workflow) && draft.workflow.avatarMode === 'image' ? 'image' : 'video'

/** The fields for the copy, its origin and the voice. */
const spokenFields = [
  ...['industry', 'industryStatus', 'textProvider', 'companionReference'],
  ...['copy', 'copyTitle', 'copyLabel', 'copyGeneration', 'copyIntent', 'copyUseContext'],
  ...['copyCreation', 'copyCreationResult'],
  ...['voiceId', 'voiceSearch', 'speechProfile', 'emotion', 'speed', 'voiceDesign'],
  ...['voicePreview', 'voicePreviewFingerprint'],
] as const satisfies readonly (keyof WorkflowState)[]

const workflowOf = ({ draft }: Pick<CreationProject, 'draft'>): PlainRecord =>
  isRecord(draft.workflow) ? draft.workflow : {}

const dubbingOf = (project: Pick<CreationProject, 'draft'>): PlainRecord | undefined => {
  const { artifacts } = workflowOf(project)
  return isRecord(artifacts) && isRecord(artifacts.audio) ? artifacts.audio : undefined
}

/** What a project of the other kind of digital human takes over: copy, voice and the paid dubbing. */
export function spokenPartOf(project: Pick<CreationProject, 'draft'>): PlainRecord {
  const workflow = workflowOf(project)
  const audio = dubbingOf(project)
  const fields = spokenFields.filter(name => workflow[name] !== undefined).map(name => [name, workflow[name]])
  return { ...Object.fromEntries(fields), ...(audio && { artifacts: { audio } }) }
}

/** Whether `other` has the same copy, and the same dubbing if there is one. */
export function saysTheSame(project: Pick<CreationProject, 'draft'>, other: Pick<CreationProject, 'draft'>): boolean {
  const [text, otherText] = [project, other].map(each => String(workflowOf(each).copy ?? '').trim())
  const dubbing = dubbingOf(project)
  return text === otherText && (!dubbing || dubbing.id === dubbingOf(other)?.id)
}

type ArchiveItem = { assetId: string; kind: 'audio' | 'image' | 'video' | 'avatar' }

const archiveKinds = new Map<string, ArchiveItem['kind']>([
  ['audio', 'audio'],
  ['cover', 'image'],
  ['outfit', 'image'],
  ['video', 'video'],
])

/** The media of a project that are backed up on this machine, as long as the cloud has them. */
export function workflowMediaItems({
  artifacts,
  voicePreview,
  avatarId,
  avatarMode,
}: Pick<WorkflowState, 'artifacts' | 'voicePreview' | 'avatarId' | 'avatarMode'>): ArchiveItem[] {
  const made = [...Object.values(artifacts), voicePreview].flatMap((artifact): ArchiveItem[] =>
    artifact && !artifact.demo && !hasExpired(artifact.expiresAt)
      ? [{ assetId: artifact.id, kind: archiveKinds.get(artifact.kind) ?? 'avatar' }]
      : [],
  )
  const items: ArchiveItem[] = [...made, { assetId: avatarId, kind: avatarMode === 'image' ? 'image' : 'avatar' }]
  return items.filter(
    ({ assetId }, index) => isId(assetId) && items.findIndex(item => item.assetId === assetId) === index,
  )
}

/** Backs up all media of a project. The error names the number of failures. */
export async function archiveWorkflowMedia(
  state: Parameters<typeof workflowMediaItems>[0],
  ownerId: string,
  archive?: (input: ArchiveItem & { ownerId: string }) => Promise<unknown>,
): Promise<void> {
  const items = workflowMediaItems(state)
  if (items.length === 0) return
  if (!archive) throw new Error('请更新桌面客户端后保存工程媒体')
  const outcomes = await Promise.allSettled(items.map(item => archive({ ownerId, ...item })))
  const failed = outcomes.filter(({ status }) => status === 'rejected').length
  if (failed > 0) throw new Error(`${failed}份工程媒体未能保存在本机，请检查网络和素材有效期后再次保存`)
}

type KeeperNeeds = {
  userId: string
  bridge(): Partial<Pick<DovrelDesktop, 'archiveProjectMedia'>>
  sayIncomplete(sentence: string): void
}

/** Backs up new media of a project after every change; each is tried once. */
export function createMediaKeeper({ userId: ownerId, bridge, sayIncomplete }: KeeperNeeds) {
  const tried = new Set<string>()
  return (state: WorkflowState): void => {
    const { archiveProjectMedia } = bridge()
    if (!archiveProjectMedia) return
    for (const item of workflowMediaItems(state)) {
      if (tried.has(item.assetId)) continue
      tried.add(item.assetId)
      archiveProjectMedia({ ownerId, ...item }).catch(error => {
        console.warn('工程媒体本地备份未完成', error)
        sayIncomplete('部分工程媒体未能保存在本机，请检查网络后重新打开工程重试')
      })
    }
  }
}
