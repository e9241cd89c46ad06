// Draws a table as a picture: node scripts/chart.mjs <柱|线|饼> <表格.csv> <图.svg> [标题=…] [单位=…]
import { readFileSync, writeFileSync } from 'node:fs'
import { basename, extname, join, parse } from 'node:path'
import { bars, lines, pie } from './drawing.mjs'
import { tableOf } from './table.mjs'

/**
 * Limits per kind. The series limits stay below the eight colours in drawing.mjs, which are picked
 * by series index without starting over.
 */
const kinds = {
  柱: { draw: bars, rows: 20, series: 4 },
  线: { draw: lines, rows: 370, series: 6 },
  饼: { draw: pie, rows: 200, series: 1 },
}

/** Never replaces a file: where "图.svg" exists, the drawing becomes "图 (1).svg". Returns the name that it got. */
function save(wanted, drawing) {
  const { dir, name, ext } = parse(wanted)
  for (let n = 0; ; n++) {
    const free = n === 0 ? wanted : join(dir, `${name} (${n})${ext}`)
    try {
      // The wx flag makes the test for an existing file and its creation one step. Only EEXIST
      // leads to the next number; a missing folder, for example, ends the loop with its error.
      writeFileSync(free, drawing, { flag: 'wx' })
      return free
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
  }
}

function run([kindName = '', source = '', target = '', ...options]) {
  const kind = Object.hasOwn(kinds, kindName) ? kinds[kindName] : null
  if (!kind) throw new Error('第一个词写图的种类：柱、线或饼')
  if (extname(source).toLowerCase() !== '.csv') throw new Error('第二个词写表格的文件名，以 .csv 结尾')
  if (extname(target).toLowerCase() !== '.svg') throw new Error('第三个词写图的文件名，以 .svg 结尾')
  // Splits at the first equals sign only, so 标题=A=B keeps A=B as its value. A word without the
  // sign gets undefined, and the title then falls back to the file name.
  const given = Object.fromEntries(options.map(word => word.replace(/^--/, '').split(/=(.*)/s, 2)))
  const unknown = Object.keys(given).find(name => name !== '标题' && name !== '单位')
  if (unknown !== undefined) throw new Error(`不认识“${unknown}”，只能写 标题=… 和 单位=…`)

  const table = tableOf(readFileSync(source))
  const { labels, series, sums } = table
  if (labels.length > kind.rows)
    throw new Error(`${kindName}图最多画 ${kind.rows} 行，现在有 ${labels.length} 行，请先合并或只留前几名`)
  if (series.length > kind.series)
    throw new Error(`${kindName}图最多画 ${kind.series} 列数字，现在有 ${series.length} 列`)
  const numbers = series.flatMap(({ values }) => values).filter(value => value !== null)
  if (!numbers.length) throw new Error('表格里没有可以画的数字')
  // A total of 0 would make each share a division by zero.
  if (kindName === '饼' && (numbers.some(value => value < 0) || !numbers.some(Boolean)))
    throw new Error('饼图只能画占比，不能有负数，也不能全是 0。请改用柱图')

  // The drawing is finished before save runs, so an error in it leaves no file behind.
  const saved = save(target, kind.draw(table, given.标题 || basename(target, extname(target)), given.单位))
  console.log(`已画好：${saved}（${labels.length} 行）`)
  if (sums) console.log(`没有画合计行：${sums} 行`)
  for (const { name, values } of series) {
    const total = values.reduce((sum, value) => sum + (value ?? 0), 0)
    // A column without numbers gives -Infinity here, which is not found, so the index is -1. Of
    // equal maxima the first row is named.
    const most = values.indexOf(Math.max(...values.filter(value => value !== null)))
    const highest = most < 0 ? '没有数字' : `最高是“${labels[most]}” ${values[most]}`
    console.log(`${name}：合计 ${Math.round(total * 100) / 100}，${highest}`)
  }
}

try {
  run(process.argv.slice(2))
} catch (error) {
  console.error(error.code === 'ENOENT' ? `没有找到文件：${error.path}` : error.message)
  process.exitCode = 1
}
