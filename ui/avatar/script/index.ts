/** The script editor, and the settings of the voice's delivery. */
export { AnnotatedScriptEditor, type AnnotatedScriptEditorProps } from './annotated-script-editor.tsx'
export { DeliveryPanel, type DeliveryPanelProps } from './delivery/delivery-panel.tsx'
export { emotionLabel } from './delivery/rules.ts'
export { MOST_LETTERS, TOO_LONG } from './model/editor.ts'
