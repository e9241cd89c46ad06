/** What merchants ask their mentor, ready to be asked. */

const categories = [
  {
    id: 'position',
    name: '定位策划',
    short: '定位',
    closing: '先给清楚的判断和理由，再给能执行的下一步。',
    questions: [
      '我适合做一个什么样的 IP？',
      '我的账号应该讲给谁听？',
      '同行那么多，我的差异点是什么？',
      '做个人 IP，该先从哪一步开始？',
      '抖音和视频号，我应该先做哪个？',
      '帮我制定一个月的起号方向',
    ],
  },
  {
    id: 'persona',
    name: '人设表达',
    short: '人设',
    closing: '围绕真实特点来表达，避免空泛的人设标签。',
    questions: [
      '怎样让客户记住我？',
      '老板出镜，应该塑造什么人设？',
      '我的个人经历，怎么变成内容？',
      '帮我写一段有记忆点的自我介绍',
      '专业内容，怎样讲得不端着？',
      '帮我设计三条置顶视频',
    ],
  },
  {
    id: 'content',
    name: '选题文案',
    short: '选题',
    closing: '请给具体选题或能直接使用的正文，说明每条内容解决哪个客户问题。',
    questions: [
      '这周不知道拍什么，给我一些选题',
      '把客户常问的问题变成选题',
      '这条爆款，怎么改成我的内容？',
      '帮我写一个让人想看下去的开头',
      '短视频和公众号，怎么围绕同一主题做？',
      '帮我安排下周的内容',
    ],
  },
  {
    id: 'shoot',
    name: '拍摄呈现',
    short: '拍摄',
    closing: '请给适合普通商户、能在实际场景执行的拍摄做法。',
    questions: [
      '一对镜头就紧张，怎么办？',
      '没时间拍，怎样一次准备一周内容？',
      '门店里有哪些场景适合拍？',
      '怎么把文案讲得像聊天？',
      '不想真人出镜，有什么做法？',
      '帮我把这条文案拆成拍摄提纲',
    ],
  },
  {
    id: 'growth',
    name: '增长运营',
    short: '增长',
    closing: '先区分已知现象和待验证原因，再提出可检验的调整建议。',
    questions: [
      '发了不少内容，为什么没人看？',
      '有播放，但没有人来咨询，怎么办？',
      '怎么判断一个选题值不值得继续做？',
      '帮我分析一个对标账号',
      '新账号，应该多久更新一次？',
      '帮我复盘这周的内容',
    ],
  },
  {
    id: 'business',
    name: '商业变现',
    short: '变现',
    closing: '请把内容、咨询和服务承接连起来，避免夸大收益或保证效果。',
    questions: [
      '我的内容，怎样带来客户？',
      '怎样介绍产品，才不像硬广？',
      '客户看完之后，下一步该怎么引导？',
      '专业知识，怎么体现服务价值？',
      '私信来了，怎么承接咨询？',
      '怎样把 IP 做成长期生意？',
    ],
  },
] as const

/**
 * The ids are read off the `as const` data, so adding a category there widens this union. A Record
 * keyed by it, such as the table of category icons, then stops compiling until it has an entry for
 * the new id.
 */
export type QuestionCategoryId = (typeof categories)[number]['id']
export type QuestionCategory = {
  /**
   * Tied to the derived union instead of `string`, so code that looks something up by category
   * can't be handed an unknown id.
   */
  id: QuestionCategoryId
  name: string
  short: string
  /** What the mentor is asked for at the end of every question of this category. */
  closing: string
  questions: readonly string[]
}
/**
 * The annotation checks each category against the declared shape and hides the literal types, so
 * readers see plain strings and can't change the lists through this name.
 */
export const MENTOR_QUESTION_CATEGORIES: readonly QuestionCategory[] = categories

/** The text that the mentor gets for a question. */
export const mentorQuestionPrompt = ({ closing }: Pick<QuestionCategory, 'closing'>, question: string): string =>
  `${question}\n\n请结合我在“我的资料”中保存的行业、产品服务、目标客户和已有经历来分析，缺少关键信息时先问我，不要虚构案例或经营数据。${closing}`

/**
 * `title` is the bare question for display, while `prompt` is the same question with the request
 * for context and the closing of its category appended.
 */
export type MentorQuestion = { id: string; category: QuestionCategoryId; title: string; prompt: string }

/**
 * Flattens the categories in their order, here 6 times 6 questions, so 36 entries. An id is the
 * category and the zero-based position in it: the third question of `shoot` becomes `shoot-2`.
 * Inserting or reordering questions therefore moves ids to other questions, while appending at the
 * end of a category leaves the existing ones alone.
 */
export const MENTOR_QUESTIONS: readonly MentorQuestion[] = MENTOR_QUESTION_CATEGORIES.flatMap(category =>
  category.questions.map((title, index) => ({
    id: `${category.id}-${index}`,
    category: category.id,
    title,
    prompt: mentorQuestionPrompt(category, title),
  })),
)
