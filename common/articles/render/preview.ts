import { type DrawnArticle, renderWechat } from './wechat.ts'

const words = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="640" height="240" viewBox="0 0 640 240">' +
    '<rect x="1" y="1" width="638" height="238" rx="16" fill="#f6f4f1" stroke="#d8d2ca" stroke-dasharray="6 6"/>' +
    '<g fill="none" stroke="#8a817a" stroke-width="3" stroke-linejoin="round" stroke-linecap="round">' +
    '<rect x="290" y="62" width="60" height="48" rx="8"/><circle cx="307" cy="79" r="5"/>' +
    '<path d="m294 104 17-15 10 8 12-12 16 14"/></g>' +
    '<text x="320" y="156" fill="#5f5750" font-family="sans-serif" font-size="20" text-anchor="middle">网络图片</text>' +
    '<text x="320" y="186" fill="#8a817a" font-family="sans-serif" font-size="15" text-anchor="middle">' +
    '同步到公众号时会自动读取</text></svg>',
)

/** Shows a placeholder for external pictures, because the program's pages load nothing from other hosts. */
export const outsidePictures = `img[src^="https:"]{content:url("data:image/svg+xml,${words}")}`

const style =
  '*{box-sizing:border-box;scrollbar-color:#ff6a00 transparent}' +
  'body{margin:0;padding:16px;font:15px/1.9 sans-serif}' +
  '::-webkit-scrollbar{width:6px}::-webkit-scrollbar-thumb{background:#ff6a00;border-radius:6px}' +
  outsidePictures

/** The article as an HTML page for an iframe. Links open in a new window, so they can't navigate the frame away. */
export const renderPreview = (article: DrawnArticle) =>
  '<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><base target="_blank">' +
  `<style>${style}</style></head><body>${renderWechat(article)}</body></html>`
