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
