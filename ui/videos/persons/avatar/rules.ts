/*
 * Turns what the form holds about a person into what is shown, and supplies the descriptions to
 * start from. `shownPerson` reduces mode, preset id and photo to one tagged value, so the
 * components branch on `kind` and needn't know the order of precedence. `descriptionOf` goes the
 * other way, from the form to an editable draft. All of it is free of state and side effects.
 */
import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import { type ChosenPreset, type PersonDescription, type PortraitPhoto, portraitPresetImage } from '../rules.ts'

/** The person in the video. A description takes precedence over a ready-made person, and that over a photo. */
export type ShownPerson =
  | { kind: 'described'; title: string; text: string }
  | { kind: 'preset'; title: string; text: string; picture?: string }
  | { kind: 'photo'; title: string; photo: PortraitPhoto }

/**
 * Joins the fields that say something. A random gender is dropped like an empty field: 中国人, 随机, an
 * empty age and 短发 give 中国人 · 短发. If nothing is left, the joined text is empty and the fixed
 * sentence takes its place.
 */
const described = ({ ethnicity, gender, age, avatarDescription }: PersonDescription) =>
  [ethnicity, gender === '随机' ? '' : gender, age, avatarDescription].filter(Boolean).join(' · ') ||
  '人物外观由模型生成，可继续调整描述。'

/**
 * The order of the checks is the precedence, so they can't be swapped. Undefined means that no
 * person is chosen.
 */
export function shownPerson(
  value: CommerceBrief,
  preset: ChosenPreset | undefined,
  photo: PortraitPhoto | undefined,
): ShownPerson | undefined {
  // The mode alone decides, even if all description fields are empty or a preset id is still set.
  if (value.avatarMode === 'custom') return { kind: 'described', title: '描述生成的虚拟人物', text: described(value) }
  // The id is enough, without waiting for `preset`: until that has loaded, the title is a general
  // one and there is no picture. A photo isn't shown in its place meanwhile.
  if (value.presetId)
    return {
      kind: 'preset',
      title: preset?.name ?? '预设数字人',
      text: value.presetId.startsWith('platform_') ? '平台虚拟形象' : '预设可用形象',
      picture: preset && portraitPresetImage(preset),
    }
  // An empty file name counts as missing too, hence `||`.
  return photo && { kind: 'photo', title: photo.name || '人物照片', photo }
}

/**
 * Only an empty `ethnicity` gets a default, and only in the draft; the form itself has it once the
 * user confirms.
 */
export const descriptionOf = ({ ethnicity, gender, age, avatarDescription }: CommerceBrief): PersonDescription => ({
  ethnicity: ethnicity || '中国人',
  gender,
  age,
  avatarDescription,
})

/**
 * The extra fields serve the list of choices: `id` as its key, `name` and `scene` as its labels.
 */
type AvatarPreset = PersonDescription & { id: string; name: string; scene: string }

/** Ready-made descriptions to start from. */
export const storeVisitAvatarPresets: readonly AvatarPreset[] = [
  {
    id: 'food-woman',
    name: '活力女探店',
    scene: '餐饮探店',
    ethnicity: '中国人',
    gender: '女',
    age: '25–30岁',
    avatarDescription:
      '中国本地生活女博主，黑色自然披肩发，清爽淡妆，穿简洁休闲上衣，笑容明亮有亲和力。像带朋友发现好店一样自然交流，普通话清晰，表达轻快、有食欲感。',
  },
  {
    id: 'food-man',
    name: '亲和男探店',
    scene: '餐饮探店',
    ethnicity: '中国人',
    gender: '男',
    age: '28–35岁',
    avatarDescription:
      '中国美食探店男博主，利落短发，干净清爽，穿日常休闲衬衫，神态放松、亲切健谈。像熟悉街坊小店的朋友，普通话自然，介绍食物时有热情，动作不夸张。',
  },
  {
    id: 'factory-man',
    name: '实干型厂长',
    scene: '工厂探访',
    ethnicity: '中国人',
    gender: '男',
    age: '35–45岁',
    avatarDescription:
      '中国制造业负责人，利落短发，穿干净的深蓝色工作服，精神干练、朴实可信。熟悉车间与产品，边展示边讲解，普通话沉稳清楚，像面对采购客户介绍自己的工厂。',
  },
  {
    id: 'factory-woman',
    name: '专业女探厂',
    scene: '工厂探访',
    ethnicity: '中国人',
    gender: '女',
    age: '28–38岁',
    avatarDescription:
      '中国工业探访女博主，黑色头发整洁束起，穿简洁工装或商务休闲服，气质专业、有亲和力。面对镜头和车间人员交流自然，普通话清晰利落，善于把工艺讲得容易理解。',
  },
  {
    id: 'property-woman',
    name: '知性女经纪人',
    scene: '房产探盘',
    ethnicity: '中国人',
    gender: '女',
    age: '28–35岁',
    avatarDescription:
      '中国房产女经纪人，黑色中长发，妆容自然，穿米白色西装与简洁内搭，知性干练、亲切大方。带客户看房时姿态自然，用普通话温和清晰地介绍空间与生活场景。',
  },
  {
    id: 'property-man',
    name: '专业男经纪人',
    scene: '房产探盘',
    ethnicity: '中国人',
    gender: '男',
    age: '30–40岁',
    avatarDescription:
      '中国房产男经纪人，整洁短发，穿深蓝色西装与浅色衬衫，稳重清爽、值得信赖。像陪客户实地看房一样自然讲解，普通话流畅，手势适度，表达清楚、不刻意推销。',
  },
]
