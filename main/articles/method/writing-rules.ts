/*
 * Holds the rule texts for style, category, stance and theme and picks those that fit a task.
 * selectedWritingRules gives one line for each chosen rule, or an empty text for a workflow that
 * takes none; selectedThemeRules gives the general layout rules and adds the theme's own where
 * there is one. The tables' keys must equal the values in the constraints: a name without an entry
 * raises no error, its rule is just left out.
 */
import type { GrowthTaskInput } from '#common/articles/tasks.ts'

/** The writing rules for each style, category and theme. */

const styles: Record<string, string> = {
  专业深度:
    '先明确问题与结论，再解释原因、条件和可执行做法；区分材料事实、分析和推断。用具体机制代替术语堆砌，不编研究数据、引语或权威背书。',
  轻松口语:
    '像跟目标读者面对面聊天，用常用词、短长句交错和自然转折；从具体日常问题切入。少口号，不每段硬加口头禅，不虚构亲身经历。',
  故事叙述:
    '本篇按故事体组织，覆盖公众号默认体裁：用有出处的人物、处境、行动和结果串起内容；已有材料不足时用明确的假设情境，不把编造的人物或对话冒充真实案例。观点从情节自然带出。',
  毒舌犀利:
    '立场鲜明，针对做法、误区与逻辑漏洞直说，适量反问和短句；尖锐但有证据，不做人身攻击、侮辱或无根据的动机揣测，不靠夸张事实制造冲突。',
  职场老炮:
    '站在有经验的同行角度，把工作现场的利益、约束、沟通和取舍说透；语气直接务实，给能落地的动作。没有提供的任职年限、客户经历、内部消息不能自称亲历。',
  技术老炮:
    '先讲真实问题，再拆原理、方案边界、失败条件和操作步骤；用准确术语并解释必要背景，代码或参数必须可核对。可以直率吐槽方案，但不编实测性能或资历。',
  温暖治愈:
    '先接住读者的具体处境，再给克制的理解和轻量行动；语言温和、有细节，不说教、不灌鸡汤、不保证结果，不虚构个人苦难或心理诊断。',
}

const categories: Record<string, string> = {
  科普干货:
    '以概念、原理、认知差异或操作方法为主，回答一个具体问题；说明适用范围与常见误区，不强行编故事或依赖当天热点。',
  故事叙事: '核心是具体人物的经历与选择；交代情境、转折和结果。只使用有依据的人物事件，假设场景必须明确其性质。',
  热点直击:
    '围绕有来源的近期事件，讲清谁、做了什么、争议是什么和最新可确认状态；核对事件发生日期，无可靠新消息时不伪装实时新闻。',
  观点评论: '必须有可概括的明确立场，事件只作引子；给出支持理由、合理反方和适用边界，不把情绪当论据。',
  盘点清单: '按同一标准组织推荐、步骤或避坑项；各项不重复，先说明适用人群和筛选依据，给读者可收藏、可执行的清单。',
  情感共鸣: '从职场、家庭或成长的具体感受出发，用场景承载情绪；避免泛泛安慰与情绪操纵，结尾给温和而具体的回应。',
}

const stanceRule = '立场模式：明确回答赞成或反对什么，给理由及边界；不要为了立场扭曲事实。'

/**
 * Joined without a separator, so each piece must end in its own punctuation; the third ends in a
 * semicolon and runs on into the fourth.
 */
const everyTheme = [
  '排版只使用语义区块，由程序按选定主题渲染；不得输出HTML/CSS。',
  '章节标题不要手写一、二、或1.等序号，模板会自动编号。',
  '可在p、section或blockquote上标variant=lead（导语）、callout（重点）、outro（文末收束）、caption（图注）；',
  '仅对确有内容的区块使用，不为填模板新增事实。',
].join('')

/**
 * A theme without an entry, such as 6 or 19, gets the general rules only.
 */
const themes: Record<number, string> = {
  13: '种草：有真实产品资料时可使用product商品卡、price价格、comparison表格、testimonial评价和cta行动区块。价格、折扣、销量、用户评价、活动期限、承诺及购买链接必须在材料中明确提供；缺项就省略该区块，不补示例数字。',
  14: '干货：按步骤组织h2小标题，可用formula公式/方法框、callout关键提醒、pre/code代码或提示语、table比较表和outro回顾。不是每篇都需要代码，不用装饰性数字充当事实。',
  15: '青锋：用章节标题、lead导语、少量strong重点和真实配图展开产品故事或个人经验；不编造作者经历和用户规模。',
  16: '温言：用blockquote情绪引用、callout转折、outro文末收束；引用仅用原文或明确作者自己的表达，不编名人出处。',
  17: '竹韵：h2作为章节，必要时用navigation横向章节卡、metrics数据卡、lead和outro。导航文字必须与真实章节一致；数据卡只收录材料中已有并带清楚口径的数字，不编增长、销量、准确率。',
  18: '史鉴：章节、引文、对照清单和callout结论分层。历史事件、年代和出处不能凭排版需要补造；不生成伪原创标记或虚构阅读统计。',
  20: '极简：仅用p、h2/h3、strong、blockquote和必要列表；不添加装饰卡、花哨角标、模板口号和多余页脚。',
}

/**
 * The own-property check keeps a name like `constructor` from finding an inherited member instead
 * of a rule.
 */
const ruleOf = (rules: Record<string, string>, name = '') => (Object.hasOwn(rules, name) ? rules[name] : undefined)

/** The rules of the chosen style, category and stance. A story is a category of its own. */
export function selectedWritingRules({
  workflow,
  constraints: { style, category, stance },
}: Pick<GrowthTaskInput, 'workflow' | 'constraints'>): string {
  // The workflow decides here, not the scope: a rewrite of the title alone still gets its style.
  if (!['write', 'remix', 'rewrite', 'continue', 'deai', 'topic'].includes(workflow)) return ''
  const styleRule = ruleOf(styles, style)
  // With 故事叙述 and 科普干货 together only the style's line appears, as that style sets the genre itself
  // and a second one would contradict it.
  const categoryRule = style === '故事叙述' ? undefined : ruleOf(categories, category)
  return [
    styleRule && `本篇文风「${style}」：${styleRule}`,
    categoryRule && `内容体裁「${category}」：${categoryRule}`,
    stance && stanceRule,
  ]
    .filter(Boolean)
    .join('\n')
}

export function selectedThemeRules(theme: number | null | undefined): string {
  // No theme has the number -1, so a missing theme falls back to the general rules.
  const own = themes[theme ?? -1]
  return own ? `${everyTheme}\n${own}` : everyTheme
}
