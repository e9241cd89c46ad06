/*
 * Builds the preview bodies of the green themes, from a plain page with no ornament to ones with
 * leaves, slanted strips or a ring of rays. The markup is put together once, when the module
 * loads. The rays and small stars of the last page come from the code shared with the article
 * themes, so a change there shows up here too. Its cards are numbered from the index plus one
 * after a fixed 0, giving PART 01 to PART 03, which reads well up to nine. The three slanted
 * strips of the blade page share one height and one skew, which keeps them parallel.
 */
import { bambooRays } from '#common/articles/themes/index.ts'
import { star } from '#common/articles/themes/table/markup.ts'
import { each } from '../page.ts'

/** The article as a reader knows it: a title, a green line, text. */
export const standard = `
<div style="min-height:100vh;padding:26px 18px 20px;display:flex;flex-direction:column;background:#fff;color:#3f3f3f">
  <div style="padding-bottom:14px;border-bottom:2px solid #07c160;text-align:center">
    <div style="font-size:11px;color:#727272">INSIGHT</div>
    <div style="margin-top:6px;font-size:20px;font-weight:bold;line-height:1.5;color:#1a1a1a">主题排版预览</div>
  </div>
  <div style="margin-top:22px;padding-left:10px;border-left:3px solid #07c160;font-size:15px;font-weight:bold;line-height:1.4;color:#1a1a1a">预览标题</div>
  <p style="margin-top:12px;font-size:14px;line-height:1.9">正文段落展示，<strong style="color:#07c160">重点文字</strong>用绿色标出。不加装饰，读起来轻松。</p>
  <div style="margin-top:18px;padding:16px 18px;background:#f0fdf4;border-left:3px solid #07c160;font-size:13px;line-height:1.85">写得明白，就是好看。</div>
  <p style="margin-top:auto;padding-top:18px;display:flex;align-items:center;justify-content:center;gap:8px;font-size:12px;color:#727272"><span style="width:8px;height:8px;border-radius:50%;background:#07c160"></span>全文完</p>
</div>`

/**
 * Rounding two opposite corners fully leaves points at the upper left and lower right. The stripe
 * from 49% to 51% has doubled stops for hard edges and is about 1.5px wide on a 52px leaf. The
 * colour must remain the last part of the background, because CSS accepts a plain colour only in
 * the final layer and would drop the whole declaration. Left carries its own unit, while top and
 * size are pixels. Leaves turn about their centre, so the lowest, 56px large at 34px, can reach at
 * most about 102px, clear of the title block that begins at 120px.
 */
const leaf = (left: string, top: number, size: number, turn: number, colour: string) =>
  `<span style="position:absolute;left:${left};top:${top}px;width:${size}px;height:${size}px;border-radius:0 100% 0 100%;background:linear-gradient(135deg,transparent 49%,rgba(255,255,255,0.4) 49% 51%,transparent 51%),${colour};transform:rotate(${turn}deg)"></span>`

/** A branch hangs into the page from above. */
export const forest = `
<div style="position:relative;min-height:100vh;padding:0 24px 20px;display:flex;flex-direction:column;background:#f0f4e8;color:#4a5440;overflow:hidden">
  <div style="position:absolute;left:-40px;top:-172px;width:420px;height:220px;border:3px solid #6b7c3e;border-radius:50%"></div>
  ${leaf('2%', 20, 52, -4, '#6b7c3e')}${leaf('20%', 38, 42, 44, '#a3b57c')}${leaf('34%', 34, 56, 20, '#8a9a50')}${leaf('54%', 40, 40, 52, '#6b7c3e')}${leaf('66%', 24, 54, 14, '#b9c795')}${leaf('85%', 8, 48, 40, '#7d8f4c')}
  <div style="position:relative;margin-top:120px;text-align:center">
    <div style="font-size:11px;color:#8a9a70">♣ 自 然 随 笔 ♣</div>
    <div style="margin-top:8px;font-size:23px;font-weight:800;line-height:1.5;color:#3a4a28">森系主题预览</div>
  </div>
  <div style="position:relative;margin-top:28px;display:flex;align-items:center;color:#3a4a28"><span style="margin-right:8px;font-size:15px">♣</span><span style="font-size:15px;font-weight:800">预览标题</span></div>
  <p style="position:relative;margin-top:10px;font-size:14px;line-height:1.9">正文段落展示，<strong style="font-weight:800;color:#6b7c3e">重点文字</strong>慢慢长出来，不催，也不赶。</p>
  <div style="position:relative;margin-top:auto;padding:14px 18px;background:#dde6c8;border-radius:0 28px 0 28px;font-size:13px;line-height:1.8;color:#3a4a28">给想法一点光，一点水。</div>
</div>`

/** Numbers like a stroke of the blade, their green shadow below, and one thin line of orange. */
export const blade = `
<div style="position:relative;min-height:100vh;padding:24px 18px 20px;display:flex;flex-direction:column;background:#fff;color:#374151;overflow:hidden">
  <div style="position:absolute;right:-46px;top:-20px;width:120px;height:230px;background:#f0fdf4;transform:skewX(-18deg)"></div>
  <div style="position:absolute;right:34px;top:-20px;width:10px;height:230px;background:#2adb5c;transform:skewX(-18deg)"></div>
  <div style="position:absolute;right:54px;top:-20px;width:1.5px;height:230px;background:#f59e4b;transform:skewX(-18deg)"></div>
  <div style="position:relative;font-size:12px;font-weight:700;color:#2adb5c">你好，我是 Morvia</div>
  <div style="position:relative;margin-top:8px;font-size:25px;font-weight:900;line-height:1.4;color:#111827">替开店的人<br>把话说清楚</div>
  <p style="position:relative;width:66%;margin-top:12px;font-size:13px;line-height:1.8">店里的真经验，写成顾客愿意读的文章。</p>
  <div style="position:relative;margin-top:34px;display:flex;align-items:baseline;gap:8px;font-style:italic">
    <span style="font-size:58px;font-weight:900;letter-spacing:-2px;line-height:0.92;color:#111827;box-shadow:0 6px 0 #cef5d9">01</span>
    <span style="font-size:17px;box-shadow:0 6px 0 #cef5d9;font-weight:800;color:#2adb5c">从第一位顾客开始</span>
  </div>
  <div style="margin-top:16px;height:1px;background:#f59e4b"></div>
  <div style="margin-top:auto;padding:14px 16px;background:#f0fdf4;border-left:3px solid #2adb5c;font-size:13px;line-height:1.85">一刀下去，只留要紧的话。</div>
</div>`

/** A card with the account's name, a chapter in a ring of rays, and thanks at the foot. */
export const bamboo = `
<div style="min-height:100vh;display:flex;flex-direction:column;background:#f0fdf4;color:#374151">
  <div style="margin:14px 14px 0;background:#fff;border:1.5px solid rgba(42,219,92,0.35);border-radius:12px;overflow:hidden">
    <div style="padding:16px 16px 14px">
      <div style="display:flex;align-items:center;gap:5px">${star('#2adb5c')}${star('#86efac')}<span style="padding:2px 8px;background:#2adb5c;border-radius:2px;font-size:13px;font-weight:700;color:#fff">竹韵</span>${star('#86efac')}${star('#2adb5c')}<span style="flex:1;height:1px;background:#dcfce7"></span></div>
      <div style="margin-top:14px;font-size:20px;font-weight:900;line-height:1.4;color:#111827">Morvia 竹韵</div>
      <div style="width:48px;height:3px;margin-top:8px;background:#2adb5c;border-radius:2px"></div>
    </div>
    <div style="display:flex;background:repeating-linear-gradient(90deg,#2adb5c 0 46px,#1fbe4c 46px 48px);height:16px"></div>
  </div>
  <div style="padding:16px 14px 0;display:flex;align-items:center;gap:14px"><span style="position:relative;flex-shrink:0;width:64px;height:64px;text-align:center;font-size:20px;font-weight:900;line-height:64px;color:#2adb5c"><span style="position:absolute;inset:0">${bambooRays()}</span>01</span><span style="font-size:20px;font-weight:800;line-height:1.4;color:#111827">一节一节<br>往上写</span></div>
  <div style="margin:14px 0 0 14px;display:flex;gap:10px;overflow:hidden">${each(['先看结论', '再看做法', '最后动手'], (text, at) => `<div style="flex:0 0 110px;padding:10px 12px;background:#fff;border:1px solid #bbf7d0;border-radius:8px;font-size:12px;line-height:1.7"><div style="color:#2adb5c">PART 0${at + 1}</div>${text}</div>`)}</div>
  <div style="margin-top:auto;padding:12px;background:#2adb5c;text-align:center;font-size:13px;font-weight:700;color:#fff">谢谢你读到这里</div>
</div>`
