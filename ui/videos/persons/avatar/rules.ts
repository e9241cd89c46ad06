import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import type { ChosenPreset, PersonDescription, PortraitPhoto } from '../records.ts'
import { portraitPresetImage } from '../rules.ts'

/** Who appears, by what the brief says first: somebody described, somebody ready-made, or somebody on a photo. */
export type ShownPerson =
  | { kind: 'described'; title: string; text: string }
  | { kind: 'preset'; title: string; text: string; picture?: string }
  | { kind: 'photo'; title: string; photo: PortraitPhoto }

const described = ({ ethnicity, gender, age, avatarDescription }: PersonDescription) =>
  [ethnicity, gender === '随机' ? '' : gender, age, avatarDescription].filter(Boolean).join(' · ') ||
  '人物外观由模型生成，可继续调整描述。'

export function shownPerson(
  value: CommerceBrief,
  preset: ChosenPreset | undefined,
  photo: PortraitPhoto | undefined,
): ShownPerson | undefined {
  if (value.avatarMode === 'custom') return { kind: 'described', title: '描述生成的虚拟人物', text: described(value) }
  if (value.presetId)
    return {
      kind: 'preset',
      title: preset?.name ?? '预设数字人',
      text: value.presetId.startsWith('platform_') ? '平台虚拟形象' : '预设可用形象',
      picture: preset && portraitPresetImage(preset),
    }
  return photo && { kind: 'photo', title: photo.name || '人物照片', photo }
}

export const descriptionOf = ({ ethnicity, gender, age, avatarDescription }: CommerceBrief): PersonDescription => ({
  ethnicity: ethnicity || '中国人',
  gender,
  age,
  avatarDescription,
})
