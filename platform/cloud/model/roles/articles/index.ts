import type { Role } from '../../role.ts'
import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { call, mayCall } from '../helper/flow.ts'
import { type ArticleOrder, orderOf } from './order.ts'
import { stageAnswer } from './stages.ts'
import { subjectOf } from './subject.ts'

const submissions = ['submit_content', 'submit_expression']

/** What is looked up before writing: the page to imitate, and what a thorough outline wants to know. */
function lookUp(talk: Talk, order: ArticleOrder): Answer | null {
  const plans = order.text.includes('整理创作提纲')
  const writes = plans || (order.workflow === 'remix' && !/创作提纲（参考数据）|审查并修订|视觉结构/.test(order.text))
  if (writes && order.referenceUrl && mayCall(talk, 'web_fetch')) return call('web_fetch', { url: order.referenceUrl })
  if (!plans || !order.allowSearch || !mayCall(talk, 'web_search')) return null
  return call('web_search', { query: subjectOf(order).subject })
}

/** Writes articles, stage by stage, and hands each answer in through the tool that the instruction names. */
export const articles: Role = {
  fits: ({ tools }) => submissions.some(name => tools.includes(name)),
  next(talk, takeFault) {
    const handedIn = talk.done.filter(({ name }) => submissions.includes(name))
    if (handedIn.some(({ failed }) => !failed)) return { text: '已完成。' }
    if (handedIn.length >= 3) return { text: '这份内容几次都没有通过检查，先停在这里。' }
    const order = orderOf(talk)
    const looked = lookUp(talk, order)
    if (looked) return looked

    const isCheck = order.text.includes('完成后调用 submit_expression')
    const answer = stageAnswer(talk, order, () => takeFault('repair') !== null)
    const result = takeFault('invalid') ? { title: '没有正文' } : answer
    const halfway = takeFault('halt') ?? undefined
    return isCheck
      ? { ...call('submit_expression', { result }), halfway }
      : { ...call('submit_content', { result: JSON.stringify(result) }), halfway }
  },
}
