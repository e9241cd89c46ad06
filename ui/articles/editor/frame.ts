import { outsidePictures } from '#common/articles/render/index.ts'

/** The iframe's document, in which the user writes. It runs no scripts: the page outside handles its events. */
export const editorFrame =
  '<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><base target="_blank"><style>' +
  'html,body{height:100%}html{overflow:auto;scrollbar-gutter:stable}' +
  'body{box-sizing:border-box;min-height:100%;height:auto;max-width:720px;margin:0 auto;padding:16px 6px;outline:0;' +
  'font:16px/1.85 -apple-system,BlinkMacSystemFont,"PingFang SC","Microsoft YaHei",sans-serif;overflow-wrap:anywhere}' +
  'img{max-width:100%;height:auto}' +
  '::-webkit-scrollbar{width:6px}::-webkit-scrollbar-thumb{border-radius:6px;background:#ff6a00}' +
  outsidePictures +
  '</style><style id="wg-theme"></style></head>' +
  '<body contenteditable="true" role="textbox" aria-multiline="true" aria-label="文章正文"></body></html>'
