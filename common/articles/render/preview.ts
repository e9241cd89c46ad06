import { outsidePictures } from './outside-pictures.ts'
import { type DrawnArticle, renderWechat } from './wechat.ts'

const style =
  '*{box-sizing:border-box;scrollbar-color:#ff6a00 transparent}' +
  'body{margin:0;padding:16px;font:15px/1.9 sans-serif}' +
  '::-webkit-scrollbar{width:6px}::-webkit-scrollbar-thumb{background:#ff6a00;border-radius:6px}' +
  outsidePictures

/** The article as a page of its own, for a frame. A link asks for another window, so it can't take the frame away. */
export const renderPreview = (article: DrawnArticle) =>
  '<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><base target="_blank">' +
  `<style>${style}</style></head><body>${renderWechat(article)}</body></html>`
