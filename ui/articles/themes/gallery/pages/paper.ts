/** Almost nothing but paper: a large title in a column, one line of ink, and a circle drawn in one stroke. */
export const ink = `
<div style="position:relative;min-height:100vh;display:flex;background:#fff;color:#3f3f46;overflow:hidden">
  <div style="position:absolute;left:26px;top:36px;width:124px;height:124px;border-radius:50%;background:conic-gradient(from 200deg,rgba(9,9,11,0.92),rgba(9,9,11,0.7) 38%,rgba(9,9,11,0.28) 72%,rgba(9,9,11,0.04) 93%,transparent 94%);-webkit-mask-image:radial-gradient(circle at 53% 47%,transparent 52px,#000 53px);mask-image:radial-gradient(circle at 53% 47%,transparent 52px,#000 53px)"></div>
  <div style="flex:1;min-width:0;padding:0 18px 26px 22px;display:flex;flex-direction:column;justify-content:flex-end">
    <div style="display:flex;align-items:center;font-size:14px;font-weight:800;color:#09090b"><span style="width:2px;height:16px;margin-right:8px;background:#09090b"></span>预览标题</div>
    <p style="margin-top:12px;font-size:12px;line-height:2.1">正文段落展示，<strong style="font-weight:900;color:#09090b">重点文字</strong>落墨稍重。</p>
    <div style="margin-top:16px;padding:12px 0;border-top:1px solid #d4d4d8;border-bottom:1px solid #d4d4d8;text-align:center;font-size:12px;line-height:1.9">留白，也是内容。</div>
  </div>
  <div style="width:1px;margin:30px 0;background:linear-gradient(#09090b,#09090b 62%,transparent)"></div>
  <div style="padding:30px 22px 0 20px;writing-mode:vertical-rl;white-space:nowrap">
    <div style="font-size:36px;font-weight:900;line-height:1.3;letter-spacing:5px;color:#09090b">墨韵主题预览</div>
    <div style="margin-right:4px;font-size:11px;letter-spacing:4px;color:#a1a1aa">墨 · 随笔</div>
  </div>
</div>`

/** A page of an old book: ruled columns, a title slip, and a line that draws itself below the heading. */
export const history = `
<div style="position:relative;min-height:100vh;padding:16px;background:#FAF8F5;color:#4A4440">
  <div style="min-height:calc(100vh - 32px);display:flex;flex-direction:column;border:1px solid #9BB5B0;outline:3px solid #D4CFC6;outline-offset:3px">
    <div style="height:128px;display:flex;flex-direction:row-reverse;border-bottom:1px solid #D4CFC6">
      <div style="width:48px;margin:10px 12px;display:flex;align-items:center;justify-content:center;background:#5D7A74;writing-mode:vertical-rl;font-size:19px;font-weight:900;letter-spacing:6px;color:#FAF8F5">史鉴</div>
      <div style="flex:1;padding:14px 0 0;writing-mode:vertical-rl;background:repeating-linear-gradient(270deg,transparent 0 27px,#D4CFC6 27px 28px);font-size:14px;font-weight:700;line-height:28px;letter-spacing:2px;color:#3A3430">一座驿站<br>如何撑起<br>一条商路</div>
    </div>
    <div style="padding:9px 14px;font-size:11px;color:#7d7870">历史 · 全文 2,400 字 · 读完约 6 分钟</div>
    <div style="margin-top:8px;padding:0 14px;display:flex;align-items:center;gap:6px">
      <span style="width:32px;height:1px;background:#9BB5B0"></span>
      <span style="font-size:13px;color:#5D7A74">壹</span>
      <span style="font-size:17px;font-weight:800;color:#2D2822">从一碗茶说起</span>
    </div>
    <svg viewBox="0 0 260 26" width="100%" height="26" fill="none" stroke="#5D7A74" stroke-width="1.4" stroke-linecap="round" style="display:block;margin-top:6px">
      <path d="M14 18c26-14 44-14 62-4s38 8 54-3 42-8 56 2 36 7 60-5" stroke-dasharray="270" stroke-dashoffset="0"><animate attributeName="stroke-dashoffset" from="270" to="0" dur="2.6s" fill="freeze"/></path>
      <circle cx="246" cy="8" r="2.4" fill="#5D7A74" stroke="none"><animate attributeName="opacity" values="0;0;1" dur="2.8s" fill="freeze"/></circle>
    </svg>
    <div style="flex:1;margin:8px 14px 14px;padding:12px 14px;display:flex;flex-direction:column;justify-content:center;background:#2D3530;border-left:4px solid #5D7A74;color:#D8DCD0">
      <div style="font-size:14px;line-height:1.8">“以古为镜，可以知兴替。”</div>
      <div style="margin-top:4px;text-align:right;font-size:11px;opacity:0.75">《旧唐书 · 魏徵传》</div>
    </div>
  </div>
</div>`

/** A sheet of text and nothing else. */
export const plain = `
<div style="min-height:100vh;padding:30px 24px 24px;display:flex;flex-direction:column;background:#fff;color:#374151">
  <div style="font-size:24px;font-weight:800;line-height:1.4;color:#111">把一件小事<br>写清楚</div>
  <p style="margin-top:18px;font-size:14px;line-height:1.95">今天店里来了一位老顾客，问的还是那个老问题。我想了想，决定把答案写下来。</p>
  <p style="margin-top:22px;font-size:17px;font-weight:700;line-height:1.8;color:#f56e0b">写清楚，比写漂亮更难。</p>
  <p style="margin-top:22px;font-size:14px;line-height:1.95">写完读一遍，去掉多余的字，就可以发了。</p>
</div>`
