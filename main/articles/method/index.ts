export { expressionSource, expressionSpec } from './expression.ts'
export { abstractImages, restoreImages } from './images.ts'
export { contextRecord, instructionFor, stageInstruction } from './instructions.ts'
export { presentationSpec, snapshotMethod, stageKey, stageLabels, stagesFor } from './stages.ts'
