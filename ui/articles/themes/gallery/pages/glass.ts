/*
 * Builds the preview bodies of three themes made of overlapping layers. Background shapes are
 * positioned absolutely and come first; the text after them is position:relative, as plain text
 * would be painted beneath them, and the outer box cuts off what runs over the edge. In the wave,
 * five ellipses share a centre on the header's lower edge, so only their upper halves show: they
 * grow from 300px by 96px to 636px by 272px, alternate thick and thin borders, and fade from 0.300
 * to 0.188. The frosted panes blur what is painted behind them, so the coloured lights must stay
 * before them.
 */
import { count, each } from '../page.ts'

/** Rings that run out like a wave, and sheets that lie on one another with their frames showing. */
export const wave = `
<div style="position:relative;min-height:100vh;padding-bottom:18px;display:flex;flex-direction:column;background:#eef2ff;color:#475569;overflow:hidden">
  <div style="position:relative;height:166px;background:#6366f1;text-align:center;color:#fff;overflow:hidden">
    ${each(count(5), ring => `<div style="position:absolute;left:50%;top:100%;width:${300 + ring * 84}px;height:${96 + ring * 44}px;border:${ring % 2 ? 1 : 9}px solid rgba(255,255,255,${(0.3 - ring * 0.028).toFixed(3)});border-radius:50%;transform:translate(-50%,-50%)"></div>`)}
    <div style="position:relative;padding-top:28px;font-size:11px;color:rgba(255,255,255,0.8)">浪 · 新知</div>
    <div style="position:relative;margin-top:8px;font-size:22px;font-weight:800;line-height:1.4">主题排版预览</div>
  </div>
  <div style="position:relative;margin:-44px 18px 0">
    <div style="position:absolute;inset:16px -8px -16px 8px;border:1px solid #a5b4fc"></div>
    <div style="position:absolute;inset:8px -4px -8px 4px;background:#eef2ff;border:1px solid #818cf8"></div>
    <div style="position:relative;padding:18px;background:#fff;border:1px solid #c7d2fe;border-left:4px solid #6366f1">
      <span style="display:inline-block;padding:6px 18px;background:#6366f1;font-size:14px;font-weight:700;line-height:1.4;color:#fff">预览标题</span>
      <p style="margin-top:12px;font-size:13px;line-height:1.9">正文段落展示，<strong style="font-weight:700;color:#6366f1">重点文字</strong>一层一层推到眼前，越读越近。</p>
    </div>
  </div>
  <div style="position:relative;margin:auto 18px 0;padding:16px 20px;background:#312e81;font-size:13px;line-height:1.75;color:#c8b8f8">一浪推着一浪，把道理讲透。</div>
</div>`

/** Lights behind a pane of frosted glass with a bright rim. */
export const glass = `
<div style="position:relative;min-height:100vh;padding:24px 20px 20px;display:flex;flex-direction:column;background:linear-gradient(160deg,#7c5ce7,#a78bfa 52%,#f0edff);overflow:hidden">
  <div style="position:absolute;left:-36px;top:86px;width:150px;height:150px;border-radius:50%;background:linear-gradient(#ff9ecf,#ffb86b)"></div>
  <div style="position:absolute;right:-30px;top:-26px;width:130px;height:130px;border-radius:50%;background:linear-gradient(#7ef0e4,#6aa8ff)"></div>
  <div style="position:absolute;right:22px;bottom:46px;width:92px;height:92px;border-radius:50%;background:linear-gradient(#c9b6ff,#7c5ce7)"></div>
  <div style="position:relative;padding:1.5px;border-radius:22px;background:linear-gradient(140deg,rgba(255,255,255,0.95),rgba(255,255,255,0.1) 45%,rgba(255,255,255,0.7))">
    <div style="padding:22px 18px 20px;border-radius:21px;background:rgba(124,92,231,0.62);-webkit-backdrop-filter:blur(16px);backdrop-filter:blur(16px);text-align:center;color:#fff">
      <div style="font-size:11px;color:rgba(255,255,255,0.85)">✦ D E S I G N ✦</div>
      <div style="margin-top:10px;font-size:24px;font-weight:800;line-height:1.4">琉璃主题预览</div>
    </div>
  </div>
  <div style="position:relative;flex:1;margin-top:16px;padding:18px;border:1px solid rgba(255,255,255,0.9);border-radius:22px;background:rgba(255,255,255,0.74);-webkit-backdrop-filter:blur(14px);backdrop-filter:blur(14px);color:#4a4a6a">
    <span style="display:inline-block;padding:6px 18px;background:#7c5ce7;font-size:14px;font-weight:700;line-height:1.4;color:#fff">预览标题</span>
    <p style="margin-top:14px;font-size:13px;line-height:1.9">正文段落展示，<strong style="font-weight:700;color:#7c5ce7">重点文字</strong>透过玻璃，依然清楚。</p>
    <div style="margin-top:14px;padding:12px 14px;background:#2d1b6e;border-radius:12px;font-size:13px;line-height:1.75;color:#c8b8f8">轻一点，也能有分量。</div>
  </div>
</div>`

/**
 * One band of light, with left and width in percent of the sky and the slant in degrees. It starts
 * 30px above the sky so that its blurred upper edge is cut off, and its colour fades out by 220px,
 * inside the 230px box. A positive turn moves the foot to the right and a negative one to the
 * left, by about 41px at 18 degrees. The page gives the two left bands negative turns and the two
 * right ones positive, so they fan out downwards. The sky's gradient ends in the page's own
 * background colour, which hides the lower edge.
 */
const curtain = (left: number, width: number, colour: string, turn: number) =>
  `<div style="position:absolute;left:${left}%;top:-30px;width:${width}%;height:250px;background:linear-gradient(${colour},transparent);filter:blur(20px);transform:skewX(${turn}deg)"></div>`

/** Curtains of green and violet light that melt into the page; nothing has an edge. */
export const aurora = `
<div style="position:relative;min-height:100vh;display:flex;flex-direction:column;background:#f5faff;color:#3d4a5a;overflow:hidden">
  <div style="position:absolute;left:0;right:0;top:0;height:230px;background:linear-gradient(#1a2a38,#3a6f74 58%,#f5faff);overflow:hidden">
    ${curtain(-8, 30, '#5bb89a', -16)}${curtain(22, 20, '#8ef0c6', -10)}${curtain(44, 24, '#b088d0', 12)}${curtain(72, 34, '#5bb89a', 18)}
  </div>
  <div style="position:relative;padding:44px 20px 0;text-align:center;color:#fff">
    <div style="font-size:11px">~ A U R O R A ~</div>
    <div style="margin-top:10px;font-size:25px;font-weight:800;line-height:1.5;text-shadow:0 1px 14px rgba(26,42,56,0.55)">极光主题预览</div>
  </div>
  <div style="position:relative;margin-top:72px;padding:0 22px;text-align:center">
    <span style="display:inline-block;padding:5px 18px;background:#5bb89a;border-radius:99px;font-size:14px;font-weight:700;line-height:1.4;color:#fff">预览标题</span>
    <p style="margin-top:14px;font-size:14px;line-height:1.95">正文段落展示，<strong style="font-weight:700;color:#5bb89a">重点文字</strong>像光一样漫开，没有边界。</p>
  </div>
  <div style="position:relative;margin:auto 20px 20px;padding:15px 18px;background:linear-gradient(100deg,#dff5ec,#efe4fa);border-radius:26px;text-align:center;font-size:13px;font-style:italic;line-height:1.8;color:#5a6a7a">抬头看一会儿，再接着写。</div>
</div>`
