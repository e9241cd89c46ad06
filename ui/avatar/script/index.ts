/** The copy with its marks, and how the voice delivers it. */
export { AnnotatedScriptEditor, type AnnotatedScriptEditorProps } from './annotated-script-editor.tsx'
export { DeliveryPanel, type DeliveryPanelProps } from './delivery/delivery-panel.tsx'
export { emotionLabel } from './delivery/rules.ts'
