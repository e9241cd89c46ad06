/*
 * Builds two pages as HTML strings when the module loads, with their styles inline. In the first,
 * a black layer 184px tall lies under a red one that ends 8px higher. Both are clipped to teeth at
 * the same horizontal steps, so black shows as a rim below the red, whose tips deepen from 84% on
 * the left to 100% on the right. In the second, a helper draws the title's four brackets and a
 * loop draws a meter whose cells are bright below position 12. Its text blocks are positioned so
 * that they paint over the grid, which comes before them.
 */
import { count, each } from '../page.ts'

/** Five blades cut into the red, each deeper than the one before, and everything else framed in black. */
export const edge = `
<div style="min-height:100vh;display:flex;flex-direction:column;background:#fff;border:6px solid #111">
  <div style="position:relative;height:184px;overflow:hidden">
    <div style="position:absolute;inset:0;background:#111;clip-path:polygon(0 0,100% 0,100% 78%,90% 100%,80% 78%,70% 97%,60% 78%,50% 94%,40% 78%,30% 91%,20% 78%,10% 88%,0 78%)"></div>
    <div style="position:absolute;inset:0 0 8px;background:#dc2626;clip-path:polygon(0 0,100% 0,100% 72%,90% 100%,80% 72%,70% 96%,60% 72%,50% 92%,40% 72%,30% 88%,20% 72%,10% 84%,0 72%)"></div>
    <div style="position:absolute;right:-34px;top:-34px;width:150px;height:150px;background:rgba(255,255,255,0.14);clip-path:polygon(100% 0,100% 100%,0 0)"></div>
    <div style="position:relative;padding:20px 20px 0;color:#fff">
      <div style="font-size:12px;font-weight:700;opacity:0.85">✦ 深度观点</div>
      <div style="margin-top:8px;font-size:30px;font-weight:900;line-height:1.2">主题<br>排版预览</div>
    </div>
  </div>
  <div style="padding:10px 16px 0;display:flex;align-items:center">
    <span style="padding:4px 10px;background:#dc2626;color:#fff;font-size:15px;font-weight:900">01</span>
    <span style="width:0;height:0;margin-right:8px;border-top:6px solid transparent;border-bottom:6px solid transparent;border-left:8px solid #dc2626"></span>
    <span style="font-size:15px;font-weight:800;color:#111">预览标题</span>
  </div>
  <p style="padding:10px 16px 14px;font-size:13px;line-height:1.8;color:#444">正文段落展示，<strong style="font-weight:800;color:#dc2626">重点文字</strong>一眼看见。</p>
  <div style="position:relative;flex:1;min-height:50px;margin:0 16px 16px;padding:14px 16px;display:flex;align-items:center;border:4px solid #111;font-size:14px;font-weight:800;color:#111">
    话要说到点子上。
    <span style="position:absolute;right:0;bottom:0;width:30px;height:30px;background:#dc2626;clip-path:polygon(100% 0,100% 100%,0 100%)"></span>
  </div>
</div>`

/**
 * Draws one bracket as an empty square that shows two of its four borders. The place argument
 * supplies whole declarations such as left:0;top:0, and the span is absolute, so the box around it
 * must be positioned or the bracket would settle on some outer block. The edges argument gives
 * only widths, in the CSS order top, right, bottom, left: 2px 0 0 2px keeps the top and left lines
 * and so makes the upper left bracket. The two arguments must name the same corner. The border
 * shorthand resets the width, so border-width has to stay after it.
 */
const corner = (place: string, edges: string) =>
  `<span style="position:absolute;${place};width:16px;height:16px;border:solid #22d3ee;border-width:${edges}"></span>`

/** A terminal at night: a grid that fades into the distance, and a title in the sights of four brackets. */
export const cyber = `
<div style="position:relative;min-height:100vh;padding:22px 18px 18px;display:flex;flex-direction:column;background:#0f172a;color:#94a3b8;overflow:hidden">
  <div style="position:absolute;inset:46% -70% 84px;background:repeating-linear-gradient(90deg,rgba(34,211,238,0.22) 0 1px,transparent 1px 34px),repeating-linear-gradient(0deg,rgba(34,211,238,0.22) 0 1px,transparent 1px 24px);transform:perspective(170px) rotateX(52deg);transform-origin:bottom;-webkit-mask-image:linear-gradient(transparent,#000);mask-image:linear-gradient(transparent,#000)"></div>
  <div style="position:relative;padding:26px 18px;background:rgba(15,23,42,0.86)">
    ${corner('left:0;top:0', '2px 0 0 2px')}${corner('right:0;top:0', '2px 2px 0 0')}${corner('left:0;bottom:0', '0 0 2px 2px')}${corner('right:0;bottom:0', '0 2px 2px 0')}
    <div style="font:11px/1.5 monospace;color:#22d3ee">⌁ INSIGHT</div>
    <div style="margin-top:8px;font-size:22px;font-weight:800;line-height:1.35;color:#22d3ee;text-shadow:0 0 18px rgba(34,211,238,0.7)">主题排版预览</div>
  </div>
  <div style="position:relative;margin-top:24px;display:flex;align-items:center;color:#22d3ee">
    <span style="margin-right:6px;font-size:26px;font-weight:900;line-height:1">01</span>
    <span style="width:0;height:0;margin-right:8px;border-top:5px solid transparent;border-bottom:5px solid transparent;border-left:7px solid #22d3ee"></span>
    <span style="font-size:14px;font-weight:700">预览标题</span>
  </div>
  <p style="position:relative;margin-top:12px;font-size:13px;line-height:1.9">正文段落展示，<strong style="font-weight:700;color:#22d3ee">重点文字</strong>在暗处发光。</p>
  <div style="position:relative;margin-top:auto;padding:14px;background:#17243b;border:1px solid #155e75;font:12px/1.9 monospace;color:#cbd5e1">
    <span style="color:#22d3ee">&gt;</span> 先给结论，再给证据<span style="display:inline-block;width:7px;height:14px;margin-left:4px;vertical-align:-2px;background:#22d3ee"></span>
    <div style="margin-top:8px;display:flex;gap:3px">${each(count(18), at => `<span style="flex:1;height:4px;background:${at < 12 ? '#22d3ee' : '#155e75'}"></span>`)}</div>
  </div>
</div>`
