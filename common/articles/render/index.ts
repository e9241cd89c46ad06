export { outsidePictures, renderPreview } from './preview.ts'
export { editorTitleTypography, editorTypography } from './typography.ts'
export { renderWechat } from './wechat.ts'
