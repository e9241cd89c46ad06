/*
 * Answers model requests without a model and streams the answer as server-sent events. A request
 * is checked, turned into a talk and given either the next scripted reply or the answer of the
 * first role that fits. Both ways end in `answerEvents`, which makes the text of the stream. The
 * roles for web search and for summaries are defined here, the others are imported.
 */
import type { PlainRecord } from '#common/checks.ts'
import { Reply, type Routes, route } from '../core/route.ts'
import type { ScriptedReplies } from '../core/scripted-replies.ts'
import { checkModelRequest } from './check.ts'
import { articles } from './roles/articles/index.ts'
import { helper } from './roles/helper/index.ts'
import { media } from './roles/media/index.ts'
import { mentor } from './roles/mentor.ts'
import { type Role, talkOf } from './talk.ts'
import { answerEvents } from './writer.ts'

/**
 * Drops everything up to the first colon, then the words of asking: “请搜索：最新的花店？” becomes “花店”. If
 * nothing is left, a general subject takes its place.
 */
const searchSubject = (words: string) =>
  words
    .replace(/^.*?[：:]/, '')
    .replace(/(请|帮我|帮忙|搜索|搜一下|查一下|查查|最新的?|一下|[？?！!。，,])/g, ' ')
    .trim()
    .replace(/\s+/g, ' ')
    .slice(0, 24) || '小店经营'

/** The cloud's web search, with three invented results. */
const search: Role = {
  fits: ({ serverTool }) => serverTool !== null,
  next({ words }) {
    const subject = searchSubject(words)
    const today = new Date()
    // Dates are in UTC, as `toISOString` gives them.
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

/** Summarises a conversation, for the runtime's compaction when it outgrows the context window. */
const summary: Role = {
  fits: ({ system, tools }) => tools.length === 0 && system.includes('摘要'),
  next({ words }) {
    // With the `m` flag each line that starts with “用户：” counts as something the user said; the
    // last 20 are kept, up to 80 characters each.
    const asked = [...words.matchAll(/^用户：(.+)$/gm)].map(([, line = '']) => `- ${line.slice(0, 80)}`)
    return { text: ['用户到目前为止提过：', ...asked.slice(-20)].join('\n') }
  },
}

/** The first role that fits the request answers it. */
const roles: readonly Role[] = [search, summary, articles, mentor, media, helper]

/** `pieceMs` is the pause after every few characters; 0 for tests. */
export function answerModel(body: PlainRecord, scripted: ScriptedReplies, pieceMs?: number): AsyncIterable<string> {
  checkModelRequest(body)
  const talk = talkOf(body)
  // A web search leaves the queue of scripted replies alone, so a reply meant for the conversation
  // isn't used up by it.
  const next = talk.serverTool ? null : scripted.next()
  if (next) return answerEvents(String(body.model), next.reply, { halted: next.halted, pieceMs })
  const role = roles.find(({ fits }) => fits(talk)) ?? helper
  return answerEvents(String(body.model), role.next(talk, scripted.takeFault), { pieceMs })
}

/** The model behind the helper, the mentor and the articles. */
export const assistantRoutes: Routes = ({ scriptedReplies }) => [
  route({
    method: 'POST',
    path: '/v1/assistant/messages',
    unlisted: true,
    handle({ body }) {
      // Called before the reply is made: a refusal is thrown while the status can still be 400,
      // not in the middle of a stream.
      const events = answerModel(body, scriptedReplies)
      const headers = { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-cache' }
      return new Reply(200, headers, () => events)
    },
  }),
]
