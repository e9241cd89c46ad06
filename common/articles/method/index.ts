export { parseModelResult, readPlan } from './answers.ts'
export { evaluateExpression } from './expression/evaluate.ts'
export { parseExpression } from './expression/parse.ts'
export { EXPRESSION_POLICY } from './expression/policy.ts'
export { protectExpression } from './expression/protect.ts'
export type {
  ExpressionDocument,
  ExpressionPolicy,
  ExpressionSpec,
} from './expression/records.ts'
export { normalizeNewDraft } from './heading-numbers.ts'
export {
  fallbackMediaPlan,
  MAX_ARTICLE_IMAGES,
  mediaPlanContract,
  placeMedia,
  requestedImageCount,
  validateMediaPlan,
} from './media-plan.ts'
export { QUALITY_CHECKS, qualityContract, readQuality } from './quality.ts'
export type {
  GrowthMethodSnapshot,
  ModelResult,
  PictureResult,
  PlanResult,
  Presentation,
  StageName,
} from './records.ts'
export { sameText } from './same-text.ts'
