import { MENTOR_PRESET } from '#common/agent/names.ts'
import { useStore } from '../../../kit/store.ts'
import type { SlotProps } from '../../chat/contract.ts'
import { Button } from '../../chat/primitives.ts'
import type { Opening } from './opening.ts'

const capabilities = [
  ['定位策划', '我适合做一个什么样的 IP？'],
  ['人设表达', '怎样让客户记住我？'],
  ['选题文案', '结合我的上下文，帮我准备下周十条选题，先保存候选供我选择，再采用排期。'],
  ['拍摄呈现', '没时间拍，怎样一次准备一周内容？'],
  ['增长运营', '帮我分析已有内容，提出可验证的改进方向。'],
  ['商业变现', '我的内容，怎样带来客户？'],
] as const

const grounding = '请结合我已保存的真实业务与导师知识库，不编造事实。'

/** Sample questions on a blank conversation with the mentor. A click only inserts the question into the composer. */
export function Capabilities({
  opening,
  sessionId,
  useSessions,
}: SlotProps['conversation.hero.options'] & { opening: Opening }) {
  const preset = useSessions(({ byId }) => byId[sessionId]?.projectionValues.agentPreset)
  if (preset !== MENTOR_PRESET) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
    <div className="mentor-questions" role="group" aria-label="可以这样问">
      {capabilities.map(([capability, question]) => (
        <button
          key={capability}
          type="button"
          className="choice"
          onClick={() => opening.prepare(sessionId, `${question}\n${grounding}`)}
        >
          <small className="quiet">{capability}</small>
          <span>{question}</span>
        </button>
      ))}
    </div>
  )
}

/** Offers to replace the user's draft by the prepared question. */
export function DraftOffer({
  opening,
  sessionId,
}: SlotProps['conversation.session.header.actions'] & { opening: Opening }) {
  const { offer } = useStore(opening.store)
  if (offer?.sessionId !== sessionId) return null
  return (
    <Button size="sm" variant="outline" onClick={opening.replaceDraft}>
      替换当前草稿为预设问题
    </Button>
  )
}
