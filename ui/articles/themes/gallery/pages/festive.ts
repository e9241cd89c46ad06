/*
 * Builds the preview bodies of several ornamental themes as strings of inline-styled HTML. Helpers
 * return the shapes that repeat, and each page is put together once, when the module loads, so a
 * helper has to stand above the page that calls it. Where shapes form a series, count supplies the
 * indexes, a formula turns each into a position or colour, and each joins the pieces without
 * commas. The sizes rely on the border-box rule of the page that wraps them: in the gold frame,
 * 100vh - 38px takes off 28px of outer padding, 8px of inner padding and 2px of border.
 */
import { count, each } from '../page.ts'

/**
 * A gold square turned on its point, to sit on a corner of the frame. The place holds two offsets,
 * measured from the inside of the frame's border. At -5px the 9px square reaches from -5 to 4, so
 * its centre is at -0.5, the middle of the 1px border; another size needs another offset. The
 * frame must stay position:relative, or the squares would be placed against some outer box.
 */
const corner = (place: string) =>
  `<span style="position:absolute;${place};width:9px;height:9px;background:#c8a048;transform:rotate(45deg)"></span>`

/** An invitation: a double gold frame, and room around every word. */
export const gilded = `
<div style="min-height:100vh;padding:14px;background:#fffdf8;color:#5a5a50">
  <div style="position:relative;min-height:calc(100vh - 28px);padding:4px;border:1px solid #c8a048">
    ${corner('left:-5px;top:-5px')}${corner('right:-5px;top:-5px')}${corner('left:-5px;bottom:-5px')}${corner('right:-5px;bottom:-5px')}
    <div style="min-height:calc(100vh - 38px);padding:26px 20px 18px;display:flex;flex-direction:column;align-items:center;border:1px solid #e8d9b0;text-align:center">
      <div style="font-size:11px;letter-spacing:2px;color:#c8a048">♦ PREMIUM ♦</div>
      <div style="margin-top:16px;font-size:24px;font-weight:900;line-height:1.5;letter-spacing:2px;color:#c8a048">鎏金<br>主题预览</div>
      <div style="width:60px;height:1px;margin-top:16px;background:#c8a048"></div>
      <div style="width:40px;height:1px;margin-top:4px;background:#c8a048"></div>
      <div style="margin-top:22px;display:flex;align-items:center"><span style="width:26px;height:26px;margin-right:10px;border:1px solid #c8a048;font-size:13px;font-weight:900;line-height:24px;color:#c8a048">I</span><span style="font-size:14px;font-weight:800;color:#c8a048">预览标题</span></div>
      <p style="margin-top:12px;font-size:13px;line-height:2">正文段落，<strong style="font-weight:800;color:#c8a048">重点文字</strong>点到为止。</p>
      <div style="align-self:stretch;margin-top:auto;padding:12px 0;border-top:1px solid #c8a048;border-bottom:1px solid #c8a048;font-size:13px;line-height:1.9">好东西，经得起慢慢看。</div>
    </div>
  </div>
</div>`

/**
 * A square turned by 45 degrees, about 1.41 times as wide from point to point: 14px becomes
 * roughly 20px, which fits the 30px band of the mural. The span has no display of its own and
 * takes its size only as a flex item, so the parent must be a flex container. The band draws
 * eleven, at 0 to 10, and the even ones share a colour, so both ends look alike.
 */
const lozenge = (colour: string, size = 14) =>
  `<span style="width:${size}px;height:${size}px;background:${colour};transform:rotate(45deg)"></span>`

/** A painted niche in a cave wall, with a band of lozenges in earth red and azurite. */
export const mural = `
<div style="min-height:100vh;display:flex;flex-direction:column;background:#fef8f0;color:#4a3028">
  <div style="height:200px;padding:14px 30px 0;background:repeating-linear-gradient(45deg,transparent 0 13px,rgba(254,248,240,0.16) 13px 14px),repeating-linear-gradient(-45deg,transparent 0 13px,rgba(254,248,240,0.16) 13px 14px),#c75b3a;overflow:hidden">
    <div style="height:210px;padding:7px;background:#2d7b8a;border-radius:140px 140px 0 0">
      <div style="height:100%;padding:5px;background:#f0c890;border-radius:134px 134px 0 0">
        <div style="height:100%;padding-top:44px;background:#a9452a;border-radius:130px 130px 0 0;text-align:center;color:#fff">
          <div style="font-size:11px;color:#f7dcc0">♦ 观 点 随 笔 ♦</div>
          <div style="margin-top:10px;font-size:22px;font-weight:900;line-height:1.45">敦煌<br>主题预览</div>
        </div>
      </div>
    </div>
  </div>
  <div style="height:30px;display:flex;justify-content:space-around;align-items:center;background:#2d7b8a;overflow:hidden">${each(count(11), at => lozenge(at % 2 ? '#f0c890' : '#e88a62'))}</div>
  <div style="flex:1;padding:16px 20px;display:flex;flex-direction:column">
    <div style="display:flex;align-items:center"><span style="width:8px;height:8px;margin-right:10px;background:#c75b3a"></span><span style="font-size:15px;font-weight:800;color:#5a2010">预览标题</span></div>
    <p style="margin-top:8px;font-size:13px;line-height:1.9">正文段落，<strong style="font-weight:800;color:#c75b3a">重点文字</strong>历久弥新。</p>
    <div style="margin-top:auto;padding:9px 12px;border-top:2px solid #2d7b8a;border-bottom:2px solid #c75b3a;text-align:center;font-size:13px;font-style:italic;line-height:1.8;color:#6b5040">颜色会旧，故事不会。</div>
  </div>
</div>`

/**
 * One wave scale: three rings of the line colour on a disc of the fill, centred at the bottom of
 * the tile. The 1% gaps between stops soften the edges, and beyond 69% the tile is transparent so
 * the row behind shows through. On the 62px by 66px tile, 100% is the distance to a top corner,
 * about 73px, which makes the disc about 50px in radius. The print shows the top 33px of each
 * tile, sets rows 22px apart so that each covers part of the one before, and shifts every other
 * row by 31px, half a tile.
 */
const seigaiha = (line: string, fill: string) =>
  `radial-gradient(circle at 50% 100%,${fill} 0 14%,${line} 15% 21%,${fill} 22% 35%,${line} 36% 42%,${fill} 43% 56%,${line} 57% 63%,${fill} 64% 68%,transparent 69%)`

/** A woodblock print: a red sun over rows of rolling waves. */
export const woodblock = `
<div style="min-height:100vh;display:flex;flex-direction:column;background:#f6efe0;color:#3a4a5a">
  <div style="position:relative;height:222px;background:linear-gradient(#1b3150 0 12px,#f0e2c6 12px);overflow:hidden">
    <div style="position:absolute;right:24px;top:30px;width:92px;height:92px;border-radius:50%;background:#c23b2a"></div>
    <div style="position:absolute;left:20px;top:32px;padding:9px 7px;background:#1b3150;writing-mode:vertical-rl;font-size:17px;font-weight:900;letter-spacing:3px;line-height:1.2;color:#fff;white-space:nowrap">浮世绘</div>
    <div style="position:absolute;left:60px;top:36px;writing-mode:vertical-rl;font-size:13px;font-weight:700;letter-spacing:2px;color:#1b3150">主题预览</div>
    ${each(count(4), row => `<div style="position:absolute;left:${row % 2 ? -62 : -31}px;right:-62px;bottom:${(3 - row) * 22 - 8}px;height:33px;background:${seigaiha('#f0e2c6', '#1b3150')};background-size:62px 66px"></div>`)}
  </div>
  <div style="flex:1;padding:18px 20px;display:flex;flex-direction:column">
    <div style="display:flex;align-items:baseline"><span style="margin-right:8px;font-size:13px;font-weight:700;color:#c23b2a">其一</span><span style="font-size:15px;font-weight:800;color:#1b3150">预览标题</span></div>
    <p style="margin-top:8px;font-size:13px;line-height:1.9">正文段落，<strong style="font-weight:800;color:#c23b2a">重点文字</strong>盖上朱印。</p>
    <div style="margin-top:auto;padding:13px 16px;background:#1b3150;font-size:13px;line-height:1.8;color:#fff">浪来的时候，先站稳。</div>
  </div>
</div>`

/**
 * One star trail: a thin ring around a point 118px from the top, with a negative margin of half
 * the size to centre it. The conic gradient starts at the turn, brightens up to part percent and
 * drops to nothing within 0.4%, which gives a faint tail and a sharp head. The mask leaves only
 * about the outer pixel, and the border radius cuts off the corners that the mask would let
 * through. The page draws thirteen, 150px to 462px wide. Multiplying by 137 scatters the starts:
 * 0, 137, 274, then 411 - 360 = 51. The lengths run 16, 45, 44, 43 and so on down to 34.
 */
const orbit = (size: number, turn: number, part: number) =>
  `<div style="position:absolute;left:50%;top:118px;width:${size}px;height:${size}px;margin:-${size / 2}px;border-radius:50%;background:conic-gradient(from ${turn}deg,rgba(184,147,64,0) 0,rgba(184,147,64,0.9) ${part}%,rgba(184,147,64,0) ${part + 0.4}%);-webkit-mask-image:radial-gradient(closest-side,transparent calc(100% - 1.4px),#000 calc(100% - 1px));mask-image:radial-gradient(closest-side,transparent calc(100% - 1.4px),#000 calc(100% - 1px))"></div>`

/**
 * Left is a percentage, so the stars spread with the page's width, while top is in pixels like the
 * centre of the trails at 118px: two stars lie above that height and two below. Both give the
 * upper left corner of the glyph's box, not its middle.
 */
const star = (left: number, top: number, size: number) =>
  `<span style="position:absolute;left:${left}%;top:${top}px;font-size:${size}px;line-height:1;color:#b89340">★</span>`

/** The sky left open all night: every star draws its own arc around the pole. */
export const starry = `
<div style="position:relative;min-height:100vh;display:flex;flex-direction:column;background:#fff;text-align:center;color:#4a5568;overflow:hidden">
  ${each(count(13), at => orbit(150 + at * 26, (at * 137) % 360, 16 + ((at * 29) % 30)))}
  ${star(12, 38, 9)}${star(84, 24, 12)}${star(78, 176, 8)}${star(17, 186, 11)}
  <div style="position:relative;padding-top:76px;font-size:11px;color:#b89340">★ S T E L L A R ★</div>
  <div style="position:relative;margin-top:8px;font-size:23px;font-weight:900;line-height:1.5;color:#b89340">星辰<br>主题预览</div>
  <div style="position:relative;margin:auto 18px 18px;padding:18px 16px;background:rgba(255,255,255,0.94);border-top:1px solid #b89340;border-bottom:1px solid #b89340">
    <div style="font-size:15px;font-weight:800;color:#b89340"><span style="margin-right:8px">★</span>预览标题</div>
    <p style="margin-top:8px;font-size:13px;line-height:1.9">正文段落，<strong style="font-weight:800;color:#b89340">重点文字</strong>连成星座。</p>
    <div style="margin-top:8px;font-size:12px;line-height:1.6;color:#b89340">★ · ★</div>
  </div>
</div>`
