/*
 * Answers a web search from three fixed templates without looking anything up. The subject is cut
 * out of the user's words and set into the query, the titles and one of the texts.
 */
import type { Role } from '../role.ts'

/**
 * `搜索：最新的春茶行情？` becomes `春茶行情`: the text up to the first colon goes, then filler words and
 * punctuation. If nothing is left, the default subject stands in.
 */
const subjectOf = (words: string) =>
  words
    .replace(/^.*?[：:]/, '')
    .replace(/(请|帮我|帮忙|搜索|搜一下|查一下|查查|最新的?|一下|[？?！!。，,])/g, ' ')
    .trim()
    .replace(/\s+/g, ' ')
    .slice(0, 24) || '小店经营'

/** The cloud's own search: three results with what was found in each. The addresses are made up to be examples. */
export const search: Role = {
  fits: ({ serverTool }) => serverTool !== null,
  next({ words }) {
    const subject = subjectOf(words)
    const today = new Date()
    const day = (ago: number) => new Date(today.getTime() - ago * 86_400_000).toISOString().slice(0, 10)
    const found = [
      {
        title: `${subject}：本周市场观察`,
        url: 'https://market.example.com/weekly',
        age: day(2),
        text: `${day(2)} 的市场周报提到，${subject}近期的询问多于上月，顾客更在意当天新鲜和到店自提。`,
      },
      {
        title: `小店怎么做${subject}：三家店的经验`,
        url: 'https://shops.example.com/stories/3',
        age: day(6),
        text: '三家社区店的做法相近：先给老客发预告，再用限量的小份装试卖，卖得动才加量。',
      },
      {
        title: `${subject}常见问题与注意事项`,
        url: 'https://guide.example.com/faq',
        age: day(15),
        text: '指南提醒：价格要写清包含什么，节日前后的原料和人手至少提前一周定好。',
      },
    ]
    return { search: { query: subject, found } }
  },
}
