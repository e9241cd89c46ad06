export {
  isModelAnswer,
  keepSources,
  parseModelResult,
  QUALITY_CHECKS,
  qualityContract,
  readPlan,
  readQuality,
} from './answers.ts'
export { evaluateExpression, parseExpression } from './expression.ts'
export type { ExpressionDocument, ExpressionPolicy, ExpressionSpec } from './expression-policy.ts'
export { EXPRESSION_POLICY } from './expression-policy.ts'
export { normalizeNewDraft } from './heading-numbers.ts'
export {
  fallbackMediaPlan,
  MAX_ARTICLE_IMAGES,
  mediaPlanContract,
  placeMedia,
  requestedImageCount,
  validateMediaPlan,
} from './media-plan.ts'
export type {
  GrowthMethodSnapshot,
  ModelResult,
  PictureResult,
  PlanResult,
  Presentation,
  StageName,
} from './records.ts'
export { type AnswerScope, selectedPlaces, withinScope } from './scope.ts'
export { protectExpression, sameText } from './unchanged.ts'
