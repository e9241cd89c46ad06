import { codePointLength } from '../checks.ts'

/** The rules for the lines of heartfelt texts: few and short, one clause each. */
export const HEARTFELT_LINE_RULES = {
  version: 1,
  preferred_line_min: 4,
  preferred_line_max: 9,
  preferred_line_target: 7,
  line_limit: 12,
  preferred_lines: '3至6行',
  preferred_length: '24至36字',
  total_limit: 72,
  clause_endings: '，,。！？!?；;：:',
  closing_marks: '”’"\'）)]】》」』',
  /** Words at which a long line may be split. */
  soft_starts: [
    ...['因为', '所以', '但是', '可是', '而是', '只要', '哪怕', '即使'],
    ...['不管', '无论', '还是', '也要', '更要', '才能', '才会'],
  ],
  examples: [
    { source: 'ZX-123', text: '越做越久\n越不敢随便\n因为你不是\n随便选的我' },
    { source: 'ZX-117', text: '凡事贵在长久\n不必急于求成\n守住初心\n沉下心好好努力\n时间会看见所有付出' },
    { source: 'ZX-125', text: '本来穷的好好的\n非要出来摆摊\n不摆摊穷\n摆摊了又累又穷' },
  ],
} as const

const ONE_PAGE = 36
/** The shortest part of a split line. */
const SHORTEST_PART = 3

/** The number of characters without white space. */
export const heartfeltTextLength = (text: string): number => codePointLength(text.replace(/\s/gu, ''))

/** The number of screens that a text needs, and its reading time in seconds. */
export function heartfeltLayoutForText(text: string): { pages: 1 | 2; duration: number } {
  const length = heartfeltTextLength(text)
  return { pages: length <= ONE_PAGE ? 1 : 2, duration: Math.min(15, Math.max(10, Math.ceil(length / 5))) }
}

/** The reason why a text doesn't fit on this number of screens, or an empty text. */
export function heartfeltTextProblem(text: string, pages: number): string {
  const length = heartfeltTextLength(text)
  if (length === 0) return '请先选择或填写文案'
  if (length > HEARTFELT_LINE_RULES.total_limit) return '超过72字，请在文案页精简后确认'
  return length > ONE_PAGE && pages === 1 ? '超过36字，请选择两屏' : ''
}

const isDigit = (letter = '') => /^[0-9]$/.test(letter)

/** Splits a line into clauses, each with its punctuation. Numbers and times such as 9:30 aren't split. */
function clausesOf(line: string): string[] {
  const { clause_endings, closing_marks } = HEARTFELT_LINE_RULES
  const letters = [...line.trim()]
  const clauses = ['']
  let isOver = false
  for (const [at, letter] of letters.entries()) {
    const ends = clause_endings.includes(letter)
    if (isOver && !ends && !closing_marks.includes(letter)) {
      clauses.push('')
      isOver = false
    }
    clauses.push((clauses.pop() ?? '') + letter)
    const isInNumber = ',：:'.includes(letter) && isDigit(letters[at - 1]) && isDigit(letters[at + 1])
    if (ends && !isInNumber) isOver = true
  }
  return clauses.map(clause => clause.trim()).filter(Boolean)
}

const isHan = (letter = '') => /^\p{Script=Han}$/u.test(letter)

function mayBeginAt(letters: readonly string[], at: number): boolean {
  const rest = letters.slice(at).join('')
  if (HEARTFELT_LINE_RULES.soft_starts.some(word => rest.startsWith(word))) return true
  return /^\s$/u.test(letters[at - 1] ?? '') && isHan(letters[at - 2]) && isHan(letters[at])
}

/** Splits a long line before a conjunction or at a space. Lines without such a place stay as they are. */
function shortened(line: string): string[] {
  const { line_limit, preferred_line_target } = HEARTFELT_LINE_RULES
  if (heartfeltTextLength(line) <= line_limit) return [line]
  const letters = [...line]
  let best: number | undefined
  for (let at = SHORTEST_PART; at <= letters.length - SHORTEST_PART; at++) {
    const isNearer = best === undefined || Math.abs(at - preferred_line_target) < Math.abs(best - preferred_line_target)
    if (isNearer && mayBeginAt(letters, at)) best = at
  }
  if (best === undefined) return [line]
  return [letters.slice(0, best), letters.slice(best)].flatMap(half => shortened(half.join('').trim()))
}

/** The text with the line breaks of the video. */
export const breakHeartfeltLines = (text: string): string =>
  text
    .split(/\r\n|\r|\n/)
    .flatMap(clausesOf)
    .flatMap(shortened)
    .join('\n')

/** The beginning of every request for a heartfelt text. */
export const HEARTFELT_PROMPT_START = '走心视频：'

/** The instructions for the text service. */
export function heartfeltPrompt(kind: 'rewrite' | 'copy'): string {
  const rules = HEARTFELT_LINE_RULES
  const task =
    kind === 'rewrite'
      ? '按参考稿的核心含义二创精简，保留真实信息和自然口吻。'
      : '围绕用户主题创作一篇自然、具体、有共鸣的短文案。'
  const form =
    `文案用于直接展示在视频画面上，必须主动换行，一行只表达一个半句或短句；一句话有两个意思就拆成两行。每行通常${rules.preferred_line_min}至${rules.preferred_line_max}字，` +
    `写作时不超过${rules.line_limit}字，过长就重新组织语句，不机械按字数切词。优先${rules.preferred_lines}、共${rules.preferred_length}，最多${rules.total_limit}个非空白字符。` +
    '不要连续段落、空行、编号、标题、引号包装、Markdown、镜头、配乐或解释。行尾少用逗号和句号，需要语气时可保留问号、感叹号。不编造经历、客户评价、销量和承诺。'
  const examples = rules.examples.map(({ text }, index) => `示例${index + 1}：\n${text}`).join('\n\n')
  return `${HEARTFELT_PROMPT_START}${task}${form}\n下面都是真实参考稿，只参考分行节奏，不照搬内容：\n${examples}\n只返回分好行的正文。`
}
