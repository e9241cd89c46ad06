// Calculates how much of one product to order. The helper calls it with arguments such as 每天=12.

const fields = {
  每天: { about: '每天卖多少，也可以写最近几天的销量，用逗号隔开' },
  到货: { about: '下单后几天到货' },
  现有: { about: '手上还有多少' },
  间隔: { about: '几天进一次货', usual: 7 },
  富余: { about: '多留几天的货', usual: 2 },
  在途: { about: '已经订了还没到的', usual: 0 },
  保质: { about: '到货后几天内要卖完', usual: Number.POSITIVE_INFINITY },
  整箱: { about: '一箱多少，只能整箱进时填写', usual: 1 },
  进价: { about: '每份进价（元）', usual: 0 },
}

/**
 * Ends the process at once, so the code after a failed check can rely on its values.
 */
function fail(sentence) {
  console.error(sentence)
  process.exit(1)
}

/**
 * Returns a number for each field and the unit's text. Where a name is repeated, the last value
 * counts.
 */
function read(words) {
  const given = new Map()
  for (const word of words) {
    // A word without an equals sign gives an empty name, which the next check refuses.
    const [, name = '', value = ''] = /^(?:--)?([^=]+)=(.*)$/s.exec(word) ?? []
    if (name !== '单位' && !Object.hasOwn(fields, name))
      fail(`不认识“${word}”。可以写：${Object.keys(fields).join('、')}、单位，例如 每天=12`)
    given.set(name, value.trim())
  }
  const values = { 单位: given.get('单位') || '份' }
  for (const [name, { about, usual }] of Object.entries(fields)) {
    const text = given.get(name)
    // An empty value counts as missing: the field takes its usual value or, without one, fails.
    if (!text && usual === undefined) fail(`还缺“${name}”：${about}`)
    // Number('') would be 0, so an empty part becomes NaN: "12,,15" is refused instead of lowering
    // the average.
    const numbers = text ? text.split(/[,，]/).map(part => (part.trim() ? Number(part) : Number.NaN)) : [usual]
    // NaN >= 0 is false, so this refuses words too.
    const sound = numbers.every(number => number >= 0) && (name === '每天' || numbers.length === 1)
    if (!sound) fail(`“${name}=${text}”不对，要写不小于 0 的数字：${about}`)
    // Daily sales of 10,12,14 become 12.
    values[name] = numbers.reduce((sum, number) => sum + number, 0) / numbers.length
  }
  // Daily sales are a divisor further down.
  if (values.每天 === 0) fail('每天卖 0，不用备货')
  if (values.整箱 < 1) fail('“整箱”至少是 1')
  return values
}

const {
  每天: daily,
  到货: arrival,
  现有: stock,
  在途: coming,
  整箱: box,
  单位: unit,
  ...rest
} = read(process.argv.slice(2))
const shown = number => String(Math.round(number * 10) / 10)
/** Rounds to whole boxes. Floating-point errors must not add a box. */
const boxes = (amount, round) => Math.max(0, round(Number((amount / box).toFixed(6))) * box)

/**
 * With 每天=12, 到货=3, 现有=20 and 整箱=10 this is 12 × (3 + 7 + 2) − 20 = 124, so 130.
 */
const wanted = boxes(daily * (arrival + rest.间隔 + rest.富余) - stock - coming, Math.ceil)
// The stock that is left when the order arrives. It is sold first.
const left = Math.max(0, stock + coming - daily * arrival)
/**
 * Rounded down, since a further box would outlast its shelf life. Without 保质 it is infinite and
 * `wanted` decides.
 */
const sellable = boxes(daily * rest.保质 - left, Math.floor)
const order = Math.min(wanted, sellable)
const threshold = daily * (arrival + rest.富余)
const lasts = stock / daily

const lines = [`该备：${shown(order)} ${unit}`]
if (rest.进价) lines.push(`要花货款：${shown(order * rest.进价)} 元`)
lines.push(`手上的货够卖：${shown(lasts)} 天（平均每天 ${shown(daily)} ${unit}）`)
lines.push(
  stock + coming <= threshold
    ? '下单时间：今天'
    : `下单时间：不急，剩到 ${shown(threshold)} ${unit}再下单，约 ${Math.floor((stock + coming - threshold) / daily)} 天后`,
)
// The arrival day of goods already ordered isn't an input, so the warning is given only when there
// are none.
if (!coming && lasts < arrival) lines.push(`提醒：到货前会断货约 ${shown(arrival - lasts)} 天`)
if (sellable < wanted)
  lines.push(`提醒：按销量要 ${shown(wanted)} ${unit}，但保质期内只卖得完 ${shown(sellable)} ${unit}，要少进勤进`)
console.log(lines.join('\n'))
