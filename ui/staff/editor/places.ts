/*
 * Holds the names that tie the editor's parts together: sections, tabs, weekday labels and tour
 * steps. The section names serve as labels, as keys and as the editor's state, so renaming one
 * affects all three.
 */
import type { StaffSkillId } from '#common/staff/skills.ts'

/** The editor's sections and their tabs, and the steps of the tour. */

export const STAFF_EDITOR_SECTIONS = ['AI人设', '技能矩阵', '智能任务', '学习资料', '工作范围', '暂停接待'] as const
/**
 * Derived from the list, so a new section there also makes the editor's record of sections demand
 * an entry.
 */
export type StaffEditorSection = (typeof STAFF_EDITOR_SECTIONS)[number]

/**
 * The keys equal the data-tab attributes in the persona section, so change them together.
 */
export const PERSONA_TABS = [
  ['opening', '开场白'],
  ['answer_rules', '话术约束'],
  ['reply_rules', '回复字数'],
  ['pace', '接待节奏'],
  ['checks', '回复内容检查'],
] as const

export const LEARNING_TABS = [
  ['company', '公司知识'],
  ['product', '产品知识'],
  ['terminology', '业务专有名词'],
  ['knowledge_ids', '业务知识'],
] as const

export const SCOPE_TABS = [
  ['channels', '接待渠道'],
  ['time', '服务时间'],
  ['filter', '筛选顾客'],
  ['team', '高级设置'],
] as const

/** Monday first. */
export const STAFF_WEEKDAY_LABELS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'] as const

/**
 * A step is set as the editor's place as it is, so section and skill must keep the names used
 * there. Without a skill, no skill panel is asked for.
 */
type TourStep = {
  section: StaffEditorSection
  skill?: StaffSkillId
  /** The `data-guide` attribute of the explained element. */
  anchor: string
  title: string
  text: string
}
/**
 * The order is the order of the tour, and the editor's step number is an index into it. The last
 * step points to the preview button in the page head, which is there in every section.
 */
export const STAFF_TOUR_STEPS: readonly TourStep[] = [
  {
    section: 'AI人设',
    anchor: 'opening',
    title: '改一句开场白',
    text: '顾客进线看到的第一句话。已填好初始值，可根据业务调整。',
  },
  {
    section: '学习资料',
    anchor: 'company',
    title: '核对这段内容',
    text: '已根据你的业务生成初稿，可根据业务调整。',
  },
  {
    section: '学习资料',
    anchor: 'product',
    title: '产品知识也核对一下',
    text: '同样已生成初稿，按实际产品情况调整即可。',
  },
  {
    section: '技能矩阵',
    skill: 'lead',
    anchor: 'lead',
    title: '选一张要发的卡片',
    text: '小红书和抖音渠道需要设置指定的卡片，AI才能发送卡片',
  },
  {
    section: '技能矩阵',
    skill: 'extract',
    anchor: 'extract',
    title: '按需修改字段描述',
    text: 'AI 按说明决定提取什么。选择类字段的待选值可到「顾客名片」里改。',
  },
  {
    section: '工作范围',
    anchor: 'channels',
    title: '勾选生效渠道',
    text: '一个渠道都不勾，AI 上线后无法接待任何顾客。',
  },
  {
    section: '工作范围',
    anchor: 'preview',
    title: '发一句试试',
    text: '以顾客身份发消息，看看当前配置下 AI 怎么答。',
  },
]
