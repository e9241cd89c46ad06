import type { ExpressionIssue } from '../tasks.ts'

export const DIMENSIONS = ['套话密度', '句式重复', '空泛表达', '机械衔接'] as const

export type Severity = ExpressionIssue['severity']

export type ExpressionRule = {
  id: string
  /** Index into the dimensions. */
  dimension: number
  label: string
  guidance: string
}

export type ExpressionPolicy = {
  version: string
  source: string
  editorOnly: boolean
  dimensions: readonly string[]
  rules: readonly ExpressionRule[]
  /** A dimension's score by the share of the text that its issues cover. */
  bands: readonly { coverage: number; score: number }[]
  /** The highest score that issues of each severity can give their dimension. */
  severityCaps: Readonly<Record<Severity, number>>
  /** Default: 40. */
  maxIssues?: number
}

/** A text as it is sent to the model. Block ids are "block-" and the index of the top-level block. */
export type ExpressionDocument = { title: string; blocks: { blockId: string; text: string }[] }

export type SampleKey = 'A' | 'B'

/**
 * The input of an expression check. An audit compares a text with its rewrite, and the model isn't told which is which.
 */
export type ExpressionSpec =
  | { kind: 'detect'; policy: ExpressionPolicy; documents: { A: ExpressionDocument } }
  | {
      kind: 'audit'
      policy: ExpressionPolicy
      documents: Record<SampleKey, ExpressionDocument>
      originalKey: SampleKey
      candidateKey: SampleKey
    }

/** The rules and the scoring of expression checks. Each task keeps a copy of the policy that it started with. */
export const EXPRESSION_POLICY: ExpressionPolicy = {
  version: 'zh-wechat-1.3',
  source: 'zh-editorial-rules',
  editorOnly: true,
  dimensions: DIMENSIONS,
  rules: [
    {
      id: 'stock_opening',
      dimension: 0,
      label: '空套开场',
      guidance: '开篇时代背景或宏大铺垫与本篇具体问题无关；直接进入具体对象。介绍必要背景不算。',
    },
    {
      id: 'stock_closing',
      dimension: 0,
      label: '空套收尾',
      guidance: '反复拔高意义、泛化祝愿或金句，没有推进具体内容；保留有用结论和具体建议。',
    },
    {
      id: 'chat_wrapper',
      dimension: 0,
      label: '助理回复痕迹',
      guidance: '文章正文混入‘以下是为您生成’‘希望能帮到你’等对话交付语；真正对读者说话不算。',
    },
    {
      id: 'slogan',
      dimension: 0,
      label: '口号堆叠',
      guidance: '反复使用真正重要、未来已来等代替论证；一次有意义的观点表达不算。',
    },
    {
      id: 'false_contrast',
      dimension: 1,
      label: '空转对照',
      guidance: '‘不是…而是…’只替换抽象词、没有实际辨析；保留有信息的纠正或对比。',
    },
    {
      id: 'repeated_frame',
      dimension: 1,
      label: '重复句架',
      guidance: '多个句段反复使用同一语法框架，信息并不需要排比；举出至少两处。刻意排比不一律改。',
    },
    {
      id: 'forced_triad',
      dimension: 1,
      label: '凑齐三项',
      guidance: '为了整齐凑三项，含义重复且没有新信息；真实三步流程、清单和必要并列保留。举出关联表达。',
    },
    {
      id: 'choppy_rhythm',
      dimension: 1,
      label: '机械节奏',
      guidance: '连续句段长度、停顿、碎句模式雷同，影响理解；需要至少两处，不因单个短句扣分。',
    },
    {
      id: 'abstract_claim',
      dimension: 2,
      label: '抽象替代信息',
      guidance: '赋能、闭环、价值等抽象词没有说明对象或具体做法；专业术语或已解释概念不算，不能按禁词表处理。',
    },
    {
      id: 'inflated_claim',
      dimension: 2,
      label: '夸张修饰',
      guidance: '革命性、颠覆等形容堆叠而没有解释具体意思；用原文已有的具体信息表达，不新增内容。',
    },
    {
      id: 'vague_authority',
      dimension: 2,
      label: '模糊权威',
      guidance:
        '专家认为、数据显示等泛泛引述没有解释具体意思，造成空泛语气；只改善措辞，不查证或补充来源，已有具体引用保留。',
    },
    {
      id: 'thin_analysis',
      dimension: 2,
      label: '空泛分析',
      guidance: '‘这说明了…的重要性’等只重复事实，没有分析或实际建议；删繁或明确已有因果，不能添新事实。',
    },
    {
      id: 'duplicate_explanation',
      dimension: 2,
      label: '复述凑字',
      guidance: '紧接标题或前句换同义词复述，缺少增量信息；必要解释、面向新读者的背景不算。',
    },
    {
      id: 'forced_transition',
      dimension: 3,
      label: '机械路标',
      guidance: '首先其次最后、此外值得注意等密集出现但没有真正逻辑推进；至少两处。真实步骤保留。',
    },
    {
      id: 'forced_summary',
      dimension: 3,
      label: '重复总结',
      guidance: '每小节都模板化复述再升华，打断阅读；至少两处，必要总括不算。',
    },
    {
      id: 'empty_bridge',
      dimension: 3,
      label: '空转过渡',
      guidance: '承上启下句只宣布将讨论什么，没有建立内容联系；必要提示和结构导航不算。',
    },
  ],
  bands: [
    { coverage: 0.02, score: 5 },
    { coverage: 0.08, score: 10 },
    { coverage: 0.2, score: 15 },
    { coverage: 0.4, score: 20 },
    { coverage: 1, score: 25 },
  ],
  severityCaps: { mild: 10, moderate: 20, strong: 25 },
}

/** Rules about repetition: an issue needs at least two places as evidence. */
export const repeatedPatterns: readonly string[] = [
  'repeated_frame',
  'forced_triad',
  'choppy_rhythm',
  'forced_transition',
  'forced_summary',
]
