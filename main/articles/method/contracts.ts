/** Asks the writing model for a design, at the end of its instruction. */
export const DESIGN_CONTRACT = [
  '同时返回design:',
  '{"accent":"#六位HEX主色","secondary":"#六位HEX辅助色","text":"#深色正文色","titleColor":"#深色标题色",',
  '"background":"#极浅背景色","treatment":"editorial或cards或minimal","density":"airy或balanced或compact",',
  '"corners":"rounded或square","titleAlign":"left或center","heading":"bar或label或plain"}。',
  '根据本文主题、品牌与阅读情绪选择协调配色，不固定紫色；小标题和重点清晰，正文保持可读。',
  'editorial适合观点叙事，cards适合步骤清单，minimal适合连续阅读。',
  '同时依据文章段落长短、信息密度选择疏密、圆角、标题对齐与小标题样式，不能只换颜色。',
  '使用variant标记导语lead、重点callout或收尾outro，避免把普通正文全装进卡片。',
  '不要给正文节点写固定颜色来覆盖这套配色，手工已有颜色保留。',
].join('')

/**
 * The answer format for every workflow without an entry of its own below. It asks for the complete
 * article as a tree of blocks, with pictures taken over from the given references. The pieces are
 * joined without a separator, so each must bring its own punctuation.
 */
const articleContract = [
  '仅返回JSON：{"title":"标题","blocks":[{"tag":"p","children":[{"text":"正文"}]}],',
  '"sources":[{"title":"参考资料","url":"https://实际读取的来源"}]}。',
  'blocks支持p,h2,h3,section,blockquote,ul,ol,li,strong,em,a,img,pre,code,table,thead,tbody,tr,th,td；链接用href，图片用src。',
  '文本节点只能是{"text":"内容"}，不能输出原始HTML或代码围栏。图片仅沿用给定资源引用，不自行创造图片URL。',
  'sources仅包含本轮实际读取的来源，无检索时留空数组。严格遵守字数上限，预留10%余量。',
].join('')

/**
 * Formats for workflows that don't return an article. The sample values must stay within the
 * stated ranges: relevance 8 of 0–10, score 20 of 0–30. Cover and image ask for `prompt` and
 * `alt`, the same two fields that a media request takes as its spec. `Partial` makes a missing
 * entry undefined for the type checker, which is why the look-up needs its fallback.
 */
const contracts: Partial<Record<string, string>> = {
  topic: [
    '仅返回JSON：{"topics":[{"title":"选题","angle":"切入角度","emotion":"情绪","genre":"体裁",',
    '"titles":["标题1","标题2","标题3"],"relevance":8,"score":20}]}。必须5个选题，每项3个标题。',
    'relevance为业务相关度0–10、score为选题质量0–30，属于内容判断，不能虚构实时热度。',
  ].join(''),
  title: [
    '仅返回JSON：{"titles":[{"type":"故事型","title":"标题"}]}。',
    '必须包含故事型、对比型、观点型、数字型、痛点型、热点型、实用型、悬念型各一个，共8项。保留正文，不虚构数字和事实。',
  ].join(''),
  cover: [
    '仅返回JSON：{"prompt":"公众号封面纯画面的完整绘图描述，不超过1000字","alt":"画面说明"}。',
    '结合正文主题及当前品牌上下文提炼一个清晰的视觉主体。',
    '图片严禁任何中文、英文、数字、标题、Logo、水印、二维码和似字笔迹；不返回headline，不安排文字区、海报版式或标题卡。',
    '不要把文章标题烧录进图片。所有封面统一头条2.35:1全幅横版，主体和场景表达正文核心观点，采用适合内容的摄影或编辑插画，',
    '以构图、配色、光影和材质形成设计感，不套用无关物件，不生成方形母图或模糊填充；下部保持简洁背景，避免客户端叠加信息遮挡主体。',
    '不得带入电话、地址等无关私人背景，不虚构人物照片和数据。',
  ].join(''),
  image: [
    '仅返回JSON：{"prompt":"适合正文主题的完整绘图描述，不超过1000字","alt":"图片说明"}。',
    '提炼文章及上下文的相关信息，不带入电话号码、地址等无关私人背景。构图清晰，避免虚构人物照片和数据。',
  ].join(''),
}

/** What the answer must be. `workflow` is "title" where only the title may change. */
export const contract = (workflow: string): string => contracts[workflow] ?? articleContract
