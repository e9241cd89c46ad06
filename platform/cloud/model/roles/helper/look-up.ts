/*
 * Answers a question from a web search in two passes: the first returns the search call, the next
 * reads its result. The result is split into the answer and its numbered sources, and the marks in
 * the answer become links. A failed search, or one without readable sources, leads to general
 * advice.
 */
import { call, type Flow, lastCall, mayCall, reasonOf } from './flow.ts'

/** Searches and cites what was found; where that is refused, it says so and answers from what is known. */
export const lookUp: Flow = talk => {
  if (mayCall(talk, 'web_search'))
    return call(
      'web_search',
      {
        query: talk.words
          .replace(/\[(图片|文件)：[^\]\n]*\]/g, '')
          .trim()
          .slice(0, 120),
      },
      '我去查一下最新的情况。',
    )
  const found = lastCall(talk, 'web_search')
  // Both defaults matter: with no search at all, the split yields one empty string and `list`
  // would be undefined.
  const [words = '', list = ''] = (found?.result ?? '').split('\n来源：\n')
  const sources = [...list.matchAll(/^\[(\d+)\] (.+?) (https:\/\/\S+)$/gm)]
  if (!found || found.failed || !sources.length)
    return {
      text: [
        found?.failed ? `这次没有查到最新信息。${reasonOf(found)}` : '这里不能联网搜索，我先按一般情况回答。',
        '小店通常可以这样判断：先看自己最近两周的销量，再看隔壁同行的价格，最后小批量试三天。这些不依赖最新行情，今天就能做。',
      ].join('\n\n'),
    }
  const points = words.split('\n').filter(line => line.trim())
  const cited = points.map(line =>
    line.replace(/\[(\d+)\]/g, (whole, number) => {
      // Both numbers are captured as text, so they compare without conversion.
      const source = sources.find(([, at]) => at === number)
      return source ? `（见[${source[2]?.replace(/（[\d-]+）$/, '')}](${source[3]})）` : whole
    }),
  )
  return {
    text: [
      '查到这些：',
      cited.map(line => `- ${line}`).join('\n'),
      '放到你的店里：先少量试三天，卖得动再加量，价格跟着进货价走。',
    ].join('\n\n'),
  }
}
