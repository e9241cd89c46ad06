/*
 * Builds two pages as HTML strings when the module loads, both with lists turned into repeated
 * markup. In the first, each pair becomes a numbered step: its number is the position plus one,
 * and the 30px squares start at 20px, so their middle at 35px falls on the 2px rail at 34px and
 * they cover it. In the second, the first stripe takes 2.4 shares of the width against 1 for each
 * of the other five and alone holds the sign. Below it, two small helpers sketch three article
 * layouts, and the labels follow in the same order with the same gap, so each stands under its
 * card.
 */
import { each } from '../page.ts'

/** A blueprint: steps on a rail, a formula, and a prompt to take away. */
export const tutorial = `
<div style="min-height:100vh;display:flex;flex-direction:column;background:#fff;color:#4a5568">
  <div style="padding:14px 20px 13px;background:repeating-linear-gradient(90deg,rgba(255,255,255,0.07) 0 1px,transparent 1px 20px),repeating-linear-gradient(rgba(255,255,255,0.07) 0 1px,transparent 1px 20px),#1a365d;color:#fff">
    <div style="font-size:11px;opacity:0.75">实 战 教 程</div>
    <div style="margin-top:6px;font-size:21px;font-weight:900;line-height:1.45">三步写出一篇<br>能用的文章</div>
  </div>
  <div style="position:relative;padding:14px 20px 0">
    <div style="position:absolute;left:34px;top:28px;bottom:14px;width:2px;background:#bee3f8"></div>
    ${each(
      [
        ['收集', '顾客问过什么'],
        ['回答', '一次只讲一件事'],
        ['核对', '每句话有依据'],
      ],
      ([name, text], at) =>
        `<div style="position:relative;margin-bottom:7px;display:flex;align-items:center;gap:12px"><span style="width:30px;height:30px;background:#1a365d;text-align:center;font-size:14px;font-weight:900;line-height:30px;color:#fff">${at + 1}</span><span style="font-size:14px;font-weight:800;color:#1a365d">${name}</span><span style="font-size:12px">${text}</span></div>`,
    )}
  </div>
  <div style="margin:4px 20px 0;padding:9px;background:#f0f7ff;border:1px solid #cbd9ea;text-align:center;font-size:15px;font-weight:800;line-height:1.6;color:#1a365d">问题 + 答案 + 下一步</div>
  <div style="flex:1;margin-top:12px;padding:11px 20px;background:#1a202c;font:12px/1.9 monospace;color:#e2e8f0"><span style="color:#90cdf4"># 拿去就能用</span><br>把这些问题整理成短文</div>
</div>`

/**
 * Frames one miniature. An equal flex share and a fixed height keep the three cards alike whatever
 * they hold, so the content passed in has to fit: nothing here clips it.
 */
const layout = (pale: string, inside: string) =>
  `<div style="flex:1;height:86px;padding:9px 8px;background:${pale};border-radius:8px">${inside}</div>`

/**
 * Stands in for a line of text or a heading. The width is a percentage of whatever holds the bar,
 * while the height is in pixels and is 4 unless given, so bar(80, colour, 6) reads as a heading
 * above thinner lines. Each bar brings its own 5px gap below.
 */
const bar = (width: number, colour: string, height = 4) =>
  `<div style="width:${width}%;height:${height}px;margin-bottom:5px;border-radius:2px;background:${colour}"></div>`

/** One article in the middle, and the colours and layouts that it could wear. */
export const smart = `
<div style="min-height:100vh;padding:22px 18px 18px;display:flex;flex-direction:column;background:#f5f3ff;color:#374151">
  <div style="display:flex;height:72px;border-radius:14px;overflow:hidden">${each(['#7c3aed', '#4f46e5', '#0e7490', '#047857', '#b45309', '#be185d'], (colour, at) => `<div style="flex:${at ? 1 : 2.4};background:${colour}">${at ? '' : '<div style="padding:20px 0;text-align:center;font-size:22px;line-height:32px;color:#fff">✦</div>'}</div>`)}</div>
  <div style="margin-top:20px;font-size:22px;font-weight:900;line-height:1.45;color:#1e1b4b">每篇文章<br>都有自己的颜色</div>
  <p style="margin-top:10px;font-size:13px;line-height:1.85">读懂选题，自动配好颜色和版式。</p>
  <div style="margin-top:auto;padding-top:16px;display:flex;gap:8px">
    ${layout('#fff', `<div style="padding-left:6px;border-left:3px solid #7c3aed">${bar(80, '#7c3aed', 6)}${bar(100, '#ddd6fe')}</div>${bar(100, '#e5e7eb')}${bar(90, '#e5e7eb')}${bar(60, '#e5e7eb')}`)}
    ${layout(
      '#ecfdf5',
      each(
        [0, 1],
        () =>
          `<div style="margin-bottom:6px;padding:6px;background:#fff;border:1px solid #047857;border-radius:5px">${bar(60, '#047857')}${bar(100, '#d1fae5')}</div>`,
      ),
    )}
    ${layout('#fff7ed', `<div style="padding-top:8px">${bar(70, '#b45309', 8)}</div>${bar(100, '#e7d8c6')}${bar(100, '#e7d8c6')}${bar(40, '#e7d8c6')}`)}
  </div>
  <div style="margin-top:8px;display:flex;gap:8px;text-align:center;font-size:12px">${each(['观点', '清单', '长文'], name => `<span style="flex:1">${name}</span>`)}</div>
</div>`
