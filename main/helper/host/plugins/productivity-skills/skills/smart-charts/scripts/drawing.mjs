/**
 * Turns a parsed table into the text of an SVG picture, as bars, lines or a pie on a canvas of
 * fixed size. Bars and lines take the grid and the height of their data from one scale, so both
 * always agree; the pie works out its own geometry. The parts are gathered as strings and joined
 * by one page function. Labels and titles come from the user, so they are escaped before they
 * enter the markup. Nothing is kept between calls.
 */
const width = 960
const height = 540
const colours = ['#ff6a00', '#2f6f73', '#e0a526', '#7a5ea8', '#4c8c4a', '#b5483a', '#4a76b8', '#8b7764']
const ink = '#2b2622'
const quiet = '#746c65'
/**
 * SVG's y grows downwards, so bottom (462) is the larger number and higher values get a smaller y.
 */
const plot = { left: 76, right: width - 28, top: 92, bottom: height - 78 }

const escaped = text =>
  String(text).replace(/[&<>"]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[sign])
const round = number => Math.round(number * 100) / 100
const grouped = number => round(number).toLocaleString('zh-CN')

const text = (content, x, y, { size = 14, fill = quiet, anchor = 'start', bold = false } = {}) =>
  `<text x="${round(x)}" y="${round(y)}" font-size="${size}" fill="${fill}" text-anchor="${anchor}"${bold ? ' font-weight="600"' : ''}>${escaped(content)}</text>`

function page(title, unit, parts) {
  // Without a unit the note is falsy, and the filter below drops it.
  const note = unit && text(`单位：${unit}`, width - 28, 46, { anchor: 'end' })
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}" role="img" aria-label="${escaped(title)}" font-family="'PingFang SC','Microsoft YaHei','Noto Sans CJK SC',sans-serif">`,
    `<rect width="${width}" height="${height}" fill="#fff"/>`,
    text(title, 28, 48, { size: 24, fill: ink, bold: true }),
    note,
    ...parts,
    '</svg>\n',
  ]
    .filter(Boolean)
    .join('\n')
}

/** Round axis steps that cover all values and zero. */
function scaleOf(values) {
  const least = Math.min(0, ...values)
  const most = Math.max(0, ...values)
  // Aims at about five steps. Values from 0 to 1200 give a rough step of 240 and a power of 100,
  // so 250 is the first candidate that is large enough and the axis ends at 1250. If all values
  // are 0, the fallback to 1 avoids the logarithm of 0.
  const rough = (most - least || 1) / 5
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = [1, 2, 2.5, 5, 10].map(factor => factor * power).find(size => size >= rough * 0.999)
  const from = Math.floor(least / step)
  // At least one step lies between the ends, otherwise y would divide by zero when all values are
  // 0.
  const to = Math.max(from + 1, Math.ceil(most / step))
  const y = value => plot.bottom - ((value / step - from) / (to - from)) * (plot.bottom - plot.top)
  const ticks = Array.from({ length: to - from + 1 }, (_, at) => (from + at) * step)
  const lines = ticks.flatMap(tick => [
    `<path d="M${plot.left} ${round(y(tick))}H${plot.right}" stroke="${tick === 0 ? '#a39b93' : '#ebe6e1'}"/>`,
    text(grouped(tick), plot.left - 10, y(tick) + 5, { size: 13, anchor: 'end' }),
  ])
  return { y, lines }
}

/** A label below its data point, in up to three short lines. */
function labelUnder(name, x, room) {
  // Reckons 13 units for each letter, the font size. Ten rows leave 85.6 units each, so a line
  // takes 6 letters and a label 18 before it is cut.
  const most = Math.max(2, Math.floor(room / 13))
  const letters = [...name]
  const lines = Array.from({ length: Math.min(3, Math.ceil(letters.length / most)) }, (_, at) =>
    letters.slice(at * most, (at + 1) * most).join(''),
  )
  // The third line is full here, so the ellipsis takes the place of its last letter instead of
  // making it longer.
  if (letters.length > most * 3) lines[2] = `${lines[2].slice(0, -1)}…`
  return lines.map((line, at) => text(line, x, plot.bottom + 20 + at * 16, { size: 13, fill: ink, anchor: 'middle' }))
}

function legend(series) {
  if (series.length < 2) return []
  let x = plot.left
  return series.flatMap(({ name }, at) => {
    const start = x
    // Text can't be measured here, so a name is reckoned at 14 units a letter plus 34 for the
    // square and gaps. After 九月 the next entry starts at 76 + 34 + 28 = 138.
    x += 34 + [...name].length * 14
    return [
      `<rect x="${start}" y="64" width="12" height="12" rx="3" fill="${colours[at]}"/>`,
      text(name, start + 18, 75, { fill: ink }),
    ]
  })
}

const numbersOf = series => series.flatMap(({ values }) => values).filter(value => value !== null)

export function bars({ labels, series }, title, unit) {
  const { y, lines } = scaleOf(numbersOf(series))
  const band = (plot.right - plot.left) / labels.length
  // The bars of a row share 70% of its band, which leaves a gap between rows; the cap of 64 keeps
  // a table with few rows from getting huge blocks.
  const bar = Math.min(64, (band * 0.7) / series.length)
  const drawn = labels.flatMap((label, at) => {
    const middle = plot.left + band * (at + 0.5)
    const first = middle - (bar * series.length) / 2
    return [
      ...labelUnder(label, middle, band),
      ...series.flatMap(({ values }, which) => {
        const value = values[at]
        // An empty cell draws nothing but keeps its place, because x comes from the series index.
        if (value === null) return []
        const x = first + which * bar
        // A rect can't have a negative height, so it starts at the higher of the value and the
        // zero line. For a negative value that is the zero line.
        const top = Math.min(y(value), y(0))
        const shape = `<rect x="${round(x + 1)}" y="${round(top)}" width="${round(bar - 2)}" height="${round(Math.abs(y(value) - y(0)))}" rx="3" fill="${colours[which]}"/>`
        // A number that would run into its neighbours is left out. 1,200 has 5 signs and needs a
        // bar of 37.5 units, or a band of 40 where a single series leaves free space beside the
        // bar.
        const fits = bar >= grouped(value).length * 7.5 || (series.length === 1 && band >= grouped(value).length * 8)
        const place = value < 0 ? y(value) + 16 : top - 7
        return fits
          ? [shape, text(grouped(value), x + bar / 2, place, { size: 13, fill: ink, anchor: 'middle' })]
          : [shape]
      }),
    ]
  })
  return page(title, unit, [...lines, ...legend(series), ...drawn])
}

export function lines({ labels, series }, title, unit) {
  const scale = scaleOf(numbersOf(series))
  const band = (plot.right - plot.left) / labels.length
  const x = at => plot.left + band * (at + 0.5)
  // Names at most 14 rows: with 30 rows each third one gets a label, which may then use the room
  // of three bands.
  const every = Math.ceil(labels.length / 14)
  const names = labels.flatMap((label, at) => (at % every ? [] : labelUnder(label, x(at), band * every)))
  const drawn = series.flatMap(({ values }, which) => {
    const colour = colours[which]
    // A missing number leaves a gap: a line across it would suggest a value.
    const way = values.map((value, at) =>
      value === null ? '' : `${(values[at - 1] ?? null) === null ? 'M' : 'L'}${round(x(at))} ${round(scale.y(value))}`,
    )
    // A value between two gaps has only a move in the path and would be invisible without its dot.
    // Dots shrink when labels are thinned out to more than every second row.
    const points = values.flatMap((value, at) =>
      value === null
        ? []
        : [`<circle cx="${round(x(at))}" cy="${round(scale.y(value))}" r="${every > 2 ? 2 : 4}" fill="${colour}"/>`],
    )
    const path = `<path d="${way.join('')}" fill="none" stroke="${colour}" stroke-width="3" stroke-linejoin="round" stroke-linecap="round"/>`
    return [path, ...points]
  })
  return page(title, unit, [...scale.lines, ...legend(series), ...names, ...drawn])
}

export function pie({ labels, series: [{ values }] }, title, unit) {
  const sorted = labels
    .map((name, at) => ({ name, value: values[at] ?? 0 }))
    .filter(({ value }) => value !== 0)
    .sort((a, b) => b.value - a.value)
  const total = sorted.reduce((sum, { value }) => sum + value, 0)
  // Parts after the seventh are added up as 其他, so 12 parts become 8 slices. A single leftover
  // part keeps its own name, as the eighth colour is still free for it.
  const rest = sorted.slice(colours.length - 1)
  const slices =
    rest.length > 1
      ? [...sorted.slice(0, -rest.length), { name: '其他', value: rest.reduce((sum, { value }) => sum + value, 0) }]
      : sorted
  const [cx, cy, radius] = [270, 305, 190]
  const point = share => {
    // Angle zero points to the right, so a quarter turn is taken off to start at the top. As y
    // grows downwards, rising shares run clockwise.
    const angle = (share - 0.25) * 2 * Math.PI
    return `${round(cx + radius * Math.cos(angle))} ${round(cy + radius * Math.sin(angle))}`
  }
  let from = 0
  const drawn = slices.flatMap(({ name, value }, at) => {
    const share = value / total
    const start = from
    from += share
    // An arc that ends where it starts is not drawn, so a single slice has to be a circle. The
    // large-arc flag is needed for shares above one half, or the arc would take the short way
    // round.
    const shape =
      slices.length === 1
        ? `<circle cx="${cx}" cy="${cy}" r="${radius}" fill="${colours[0]}"/>`
        : `<path d="M${cx} ${cy}L${point(start)}A${radius} ${radius} 0 ${share > 0.5 ? 1 : 0} 1 ${point(from)}Z" fill="${colours[at]}" stroke="#fff" stroke-width="2"/>`
    // Centres the list on the pie with 42 units a row: 8 slices run from 158 to 452.
    const line = cy - (slices.length - 1) * 21 + at * 42
    const short = [...name].length > 16 ? `${[...name].slice(0, 15).join('')}…` : name
    return [
      shape,
      `<rect x="530" y="${line - 12}" width="14" height="14" rx="3" fill="${colours[at]}"/>`,
      text(short, 556, line, { size: 16, fill: ink }),
      text(`${(share * 100).toFixed(1)}%`, width - 140, line, { size: 16, fill: ink, anchor: 'end' }),
      text(grouped(value), width - 28, line, { size: 16, fill: quiet, anchor: 'end' }),
    ]
  })
  return page(title, unit, drawn)
}
