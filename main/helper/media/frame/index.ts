/** The shared parts of the services behind the helper's media tools: media and workflows. */

export {
  type Admission,
  type CallOptions,
  type CallSentences,
  type MediaCall,
  type MediaContext,
  openCall,
  readByKey,
} from './call.ts'
export { type ChoiceFailures, COMMERCE_PROMPT, chooseVideo, type VideoChoice } from './choose-video.ts'
export { answered, type InputRules, inputRules, type PublicError, ToolFailure, textOf } from './failure.ts'
export { createLedger, type LedgerEntry, newId, TOO_LARGE } from './ledger.ts'
export { assetViews, downloadKindOf, type JobView, jobViews, membersOf, recordOf } from './views.ts'
