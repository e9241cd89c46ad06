export { TemplatePreviewImage } from './template-preview-image.tsx'
export { useTemplatePreview } from './use-template-preview.ts'
