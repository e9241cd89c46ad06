// biome-ignore-all lint: temporary
const b = (more: object, facts: object) => ({ scene: 'product', mode: 'main', ratio: '1:1', count: 1, materials: [], ...more, facts })
/**
 * The sheets take only the first entry of each pair, the name. Their briefs multiply it by the
 * ratios: 6 names in 2 ratios make 12 posters for `plain`, and 3 ratios make 18 for `activity`.
 */
const subjects = [
  ['鲜橙汁', '鲜橙上市'], ['海盐芝士面包', ''], ['玫瑰精华', ''], ['招牌牛肉面', ''], ['珍珠奶茶', ''], ['小满杂货铺', ''],
] as const
/**
 * Spread after the other facts, so its price would win over one given before it.
 */
const six = { price: '第二杯半价', start: '2026-10-01', end: '2026-10-08', conditions: '每人限购两份，不与其他优惠同享', contact: '建设路 18 号 · 0571-88886666', cta: '到店选购' }
/**
 * The key names the sheet, and `width` is that of one poster in pixels; where it is left out, the
 * caller takes 300. In `activity`, every second name has its contact set to undefined after `six`
 * is spread, which shows the same layout with and without that line.
 */
export const sheets: Record<string, { width?: number; briefs: object[] }> = {
  // product main, name+price+benefits
  plain: { briefs: subjects.flatMap(([name]) => ['1:1', '3:4'].map(ratio => b({ ratio, count: 1 }, { name, price: '¥19.9', benefits: '当天现做，新鲜到店' }))) },
  tall: { width: 240, briefs: subjects.map(([name]) => b({ ratio: '9:16' }, { name })) },
  many: { width: 370, briefs: subjects.map(([name]) => b({}, { name, benefits: '当天现做，新鲜到店，老顾客都说好', ...six })) },
  many34: { width: 300, briefs: subjects.map(([name]) => b({ ratio: '3:4' }, { name, benefits: '当天现做，新鲜到店，老顾客都说好', ...six })) },
  moments: { width: 300, briefs: subjects.map(([name]) => b({ scene: 'moments', ratio: '3:4', count: 3 }, { name, price: '满 50 减 10' })) },
  activity: { width: 300, briefs: subjects.flatMap(([name], i) => ['1:1', '3:4', '9:16'].map(ratio => b({ scene: 'activity', ratio }, { name: name + '周年庆', benefits: '全场八折，进店有礼', ...six, ...(i % 2 ? { contact: undefined } : {}) }))) },
  remake: { width: 300, briefs: subjects.flatMap(([name]) => ['1:1', '3:4'].map(ratio => b({ scene: 'remake', ratio }, { full_copy: `${name}\n新品上市\n第二份半价，周末限定` }))) },
  wide: { width: 500, briefs: subjects.flatMap(([name]) => ['4:3', '16:9', '2.35:1'].map(ratio => b({ scene: 'custom', ratio }, { name }))) },
  bundle: { width: 300, briefs: subjects.slice(0, 3).map(([name]) => b({ mode: 'bundle', angles: ['front', 'quarter', 'detail'], modules: ['商品首屏', '核心卖点', '使用场景', '细节展示'] }, { name, benefits: '当天现做，新鲜到店', price: '¥19.9' })) },
  long: { width: 370, briefs: subjects.slice(0, 3).flatMap(([name]) => ['1:1', '3:4'].map(ratio => b({ ratio }, { name, headline: '秋天的第一份温暖从这里开始欢迎带上朋友家人一起来尝尝我们的新品吧真的很好吃哦' }))) },
}
