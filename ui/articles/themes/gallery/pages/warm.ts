/*
 * Builds three pages as HTML strings when the module loads; small repeated marks are computed and
 * the rest is fixed markup. The sun page places its beads by trigonometry around the centre of a
 * disc that is partly above the page, so the disc's offsets and the numbers in the bead helper
 * must change together. The product page is static and stacks its jar from absolutely positioned
 * pieces. The letter page depends on document order: the sheet comes first, then the two envelope
 * pieces, then the seal, and each paints over the ones before it.
 */
import { count, each } from '../page.ts'

/** A bead on the outer ring of the sun; the one in the middle is the largest. */
const bead = (at: number) => {
  // Turns the position into an angle in radians, 18 degrees apart and starting at 18. Position 0
  // gives 18 degrees, position 4 gives 90 and position 8 gives 162, so nine beads spread evenly on
  // both sides of the vertical. Another number of beads would need another step to stay
  // symmetrical.
  const turn = ((18 + at * 18) / 180) * Math.PI
  // The diameter loses 2px for each step away from position 4: 12px there, 4px at positions 0 and
  // 8. It reaches zero at position 10, so a longer row needs a different formula.
  const size = 12 - Math.abs(4 - at) * 2
  // The disc starts at -150px and is 330px high, so its centre is at 15px and its radius is 165px;
  // a radius of 184 puts the beads 19px outside its edge. CSS counts y downwards, so a positive
  // sine hangs them below the centre. Left and top place a corner, and taking off half the size
  // puts the bead's middle on the circle. Position 4 gives x -6 and y 193; position 0 gives about
  // 173 and 69.9.
  const [x, y] = [Math.cos(turn) * 184 - size / 2, 15 + Math.sin(turn) * 184 - size / 2]
  // The horizontal offset is added to 50%, which keeps the arc centred at any page width, while
  // the vertical one counts from the top of the positioned page. A negative x comes out as 50% +
  // -6.0px, which calc accepts as long as the spaces around the plus stay.
  return `<span style="position:absolute;left:calc(50% + ${x.toFixed(1)}px);top:${y.toFixed(1)}px;width:${size}px;height:${size}px;border-radius:50%;background:#d97706"></span>`
}

/** A low sun with its rings, and dots that grow smaller towards the text. */
export const glow = `
<div style="position:relative;min-height:100vh;padding:0 22px 20px;display:flex;flex-direction:column;background:#fffbeb;text-align:center;color:#44403c;overflow:hidden">
  <div style="position:absolute;left:50%;top:-150px;width:330px;height:330px;transform:translateX(-50%);border-radius:50%;background:radial-gradient(circle,#fde68a 0 46%,#fef3c7 46.5% 58%,#fde68a 58.5% 60%,#fef3c7 60.5%)"></div>
  ${each(count(9), bead)}
  <div style="position:relative;padding-top:40px;font-size:13px;color:#b45309">✿</div>
  <div style="position:relative;margin-top:8px;font-size:22px;font-weight:800;line-height:1.4;color:#78350f">暖光主题预览</div>
  <div style="position:relative;width:50px;height:2px;margin:12px auto 0;background:#d97706"></div>
  <div style="margin-top:92px;font-size:12px;line-height:1.6;color:#d97706">— · —</div>
  <div style="font-size:15px;font-weight:800">预览标题</div>
  <div style="font-size:12px;line-height:1.6;color:#d97706">— · —</div>
  <p style="margin-top:10px;font-size:13px;line-height:1.9">正文段落展示，<strong style="font-weight:800;color:#b45309">重点文字</strong>带着温度。</p>
  <div style="margin-top:auto;padding:12px 16px;background:#fef3c7;border-radius:99px;font-size:13px;line-height:1.8;color:#78350f">慢慢说，灯还亮着。</div>
</div>`

/** A jar on the shelf with what people want to know before they buy. */
export const goods = `
<div style="min-height:100vh;padding:14px;background:#fef5ee;color:#4a3028">
  <div style="min-height:calc(100vh - 28px);display:flex;flex-direction:column;background:#fff;border:1px solid #f0e0d0;border-radius:10px;overflow:hidden">
    <div style="position:relative;height:142px;background:linear-gradient(#ffd9b8,#fff0e2 76%,#e9b78f 76%,#f3cba8)">
      <span style="position:absolute;left:0;top:14px;padding:5px 12px;background:#e8543e;border-radius:0 99px 99px 0;font-size:12px;font-weight:700;color:#fff">店主自留</span>
      <div style="position:absolute;left:50%;bottom:14px;width:84px;height:96px;margin-left:-42px;background:linear-gradient(90deg,#f5a623,#ffc555 38%,#e98b12);border-radius:16px 16px 20px 20px;box-shadow:0 8px 14px -6px rgba(74,48,40,0.5)"></div>
      <div style="position:absolute;left:50%;bottom:106px;width:72px;height:20px;margin-left:-36px;background:repeating-linear-gradient(90deg,#8a5a34 0 4px,#a26d43 4px 8px);border-radius:5px"></div>
      <div style="position:absolute;left:50%;bottom:36px;width:84px;height:40px;margin-left:-42px;padding-top:8px;background:#fffaf5;text-align:center;font-size:16px;font-weight:900;line-height:1.5;color:#2d1a10">柚子茶</div>
    </div>
    <div style="padding:14px 16px 0;font-size:18px;font-weight:900;line-height:1.45;color:#2d1a10">手工熬的蜂蜜柚子茶</div>
    <div style="padding:2px 16px 0;display:flex;align-items:baseline;gap:8px"><span style="font-size:28px;font-weight:900;line-height:1.3;color:#e8543e">¥39</span><span style="font-size:13px;color:#80695c;text-decoration:line-through">¥59</span><span style="margin-left:auto;font-size:12px;color:#80695c">500 克</span></div>
    <div style="margin:8px 16px 0;padding-left:10px;border-left:3px solid #e8543e;font-size:13px;line-height:1.7">果皮切细，小火慢熬三小时。</div>
    <div style="margin:auto 16px 0;padding:10px 0;border-top:1px solid #f0e0d0;font-size:12px;line-height:1.7"><span style="color:#e8543e">♦♦♦♦♦</span> “孩子放学就要喝。”</div>
    <div style="padding:12px;background:#e8543e;text-align:center;font-size:14px;font-weight:700;color:#fff">适合谁喝，往下看</div>
  </div>
</div>`

/** A letter taken out of its envelope, late in the evening. */
export const goodnight = `
<div style="position:relative;min-height:100vh;display:flex;flex-direction:column;background:#5c3d2e;color:#6b4d3a;overflow:hidden">
  <div style="position:absolute;right:26px;top:20px;width:34px;height:34px;border-radius:50%;box-shadow:inset -9px 5px 0 #f0d8c0"></div>
  ${each(
    [
      [18, 30],
      [46, 18],
      [62, 42],
    ],
    ([left, top]) =>
      `<span style="position:absolute;left:${left}%;top:${top}px;width:3px;height:3px;border-radius:50%;background:#f0d8c0"></span>`,
  )}
  <div style="position:relative;flex:1;margin:70px 24px 0;padding:24px 22px 96px;background:#fdf7f3;border-radius:4px 4px 0 0;box-shadow:0 -4px 26px rgba(0,0,0,0.25)">
    <div style="font-size:11px;color:#8a6c5c">晚 · 安 · 信</div>
    <div style="margin-top:8px;font-size:20px;font-weight:900;line-height:1.45;color:#5c3d2e">写给今天也很累的你</div>
    <div style="height:26px;font-size:36px;font-weight:900;line-height:1.2;color:#d4a574">“</div>
    <p style="padding-left:14px;border-left:2px solid #f0d8c0;font-size:13px;line-height:2.1">没做完的事，先放一放。<br>你已经走了很远的路。</p>
  </div>
  <div style="position:absolute;left:0;right:0;bottom:0;height:112px;filter:drop-shadow(0 -3px 6px rgba(92,61,46,0.22))">
    <div style="position:absolute;inset:0;background:#f0d8c0;clip-path:polygon(0 0,50% 62%,100% 0,100% 100%,0 100%)"></div>
  </div>
  <div style="position:absolute;left:0;right:0;bottom:0;height:112px;background:#e6c5a4;clip-path:polygon(0 100%,44% 52%,50% 48%,56% 52%,100% 100%)"></div>
  <div style="position:absolute;left:50%;bottom:36px;width:44px;height:44px;margin-left:-22px;border-radius:50%;background:#a8573f;text-align:center;font-size:12px;font-weight:700;line-height:44px;color:#fff">晚安</div>
</div>`
