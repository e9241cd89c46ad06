/** Parses CSV; quoted cells may contain commas and line breaks. */
function rowsOf(text) {
  const rows = [[]]
  const cell = /("(?:[^"]|"")*"|[^,\t\n]*)([,\t\n]|$)/y
  const whole = text.replace(/^\ufeff/, '').replace(/\r\n?/g, '\n')
  while (cell.lastIndex < whole.length) {
    const found = cell.exec(whole)
    if (!found) throw new Error('表格里有没配对的引号，请检查后再画')
    const [, content, end] = found
    rows.at(-1).push(content.startsWith('"') ? content.slice(1, -1).replaceAll('""', '"') : content.trim())
    if (end === '\n') rows.push([])
  }
  return rows.filter(row => row.some(Boolean))
}

/** Parses numbers such as ¥1,200、35%、12 份; null for an empty cell. */
function numberOf(text, row, column) {
  const plain = text.replace(/[¥￥,，\s]/g, '').replace(/[%％\p{L}]+$/u, '')
  if (!text.trim()) return null
  if (!/^-?\d+(\.\d+)?$/.test(plain)) throw new Error(`“${row}”这一行的“${column}”写着“${text}”，不是数字`)
  return Number(plain)
}

/** Decodes UTF-8, also with a few letters that some program has cut, and otherwise GB18030. */
function textOf(bytes) {
  const text = new TextDecoder().decode(bytes)
  const broken = text.split('\ufffd').length - 1
  const whole = text.replace(/[\0-\u07ff\ufffd]+/g, '').length
  return broken && broken >= whole ? new TextDecoder('gb18030').decode(bytes) : text
}

/** The first column names the rows, each further one is a series of numbers. Sums are left out: they would be drawn twice. */
export function tableOf(bytes) {
  const [head = [], ...rows] = rowsOf(textOf(bytes))
  if (head.length < 2 || !rows.length) throw new Error('表格至少要有两列：第一列是名称，后面是数字；第一行是表头')
  const isSum = ([name]) => /^(合计|总计|小计)$/.test(name)
  const kept = rows.filter(row => !isSum(row))
  // All numbers share one axis, on which 1.2万 would be drawn below 8000.
  const cells = kept.flatMap(row => row.slice(1)).filter(cell => /[1-9]/.test(cell))
  if (new Set(cells.map(cell => /\d\s*([万亿])/.exec(cell)?.[1])).size > 1)
    throw new Error('表格里的数字有的按“万”或“亿”写，有的不是，请换成同一个单位再画')
  const series = head.slice(1).map((name, at) => ({
    name: name || `第 ${at + 2} 列`,
    values: kept.map(row => numberOf(row[at + 1] ?? '', row[0], name)),
  }))
  return { labels: kept.map(([name]) => name), series, sums: rows.length - kept.length }
}
