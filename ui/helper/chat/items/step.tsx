import { ChevronDown, CircleAlert } from 'lucide-react'
import { memo, useMemo } from 'react'
import { Spinner } from '#ui/kit/parts/buttons.tsx'
import type { ToolViewProps } from '../contract.ts'
import { nameOf } from '../file-addresses.ts'
import { Slot } from '../services/slots.tsx'
import type { ItemOf } from '../talk/item.ts'
import { subjectOf } from '../talk/item.ts'

const longest = 4000
const cut = (text: string) => (text.length > longest ? `${text.slice(0, longest)}…` : text)

/** Arguments by the words that a shop owner has for them; the others speak for themselves. */
const words: Record<string, string> = {
  purpose: '用途',
  command: '命令',
  path: '文件',
  query: '搜索',
  pattern: '查找',
  url: '网址',
  content: '内容',
  old_text: '原来的文字',
  new_text: '改成',
  name: '名称',
  title: '标题',
}

/** The texts of a value, without its braces and field names. */
function textsOf(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : []
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsOf) : []
}

/** Ids, codes and settings tell a shop owner nothing: of what no word above names, only Chinese is shown. */
const isTold = (text: string) => /\p{Script=Han}/u.test(text)

/** Of a file of this machine its name is enough. */
const shownText = (text: string) => (/^(\/|[a-z]:\\)/i.test(text) ? nameOf(text) : text)

const fieldsOf = (argsRaw: string): [string, string][] => {
  try {
    const fields = Object.entries(JSON.parse(argsRaw) as Record<string, unknown>)
    return fields.flatMap(([name, value]) => {
      const texts = words[name] ? textsOf(value) : textsOf(value).filter(isTold)
      return texts.length ? [[name, texts.join('\n')]] : []
    })
  } catch {
    return []
  }
}

/** The program's tools answer the model in JSON, or with a code before the sentence; the user reads what it says. */
function outcomeOf(text: string): string {
  if (!/^\s*[{[]/.test(text)) return text.replace(/^[A-Z][A-Z\d_]+: (?=\p{Script=Han})/u, '')
  try {
    return [...new Set(textsOf(JSON.parse(text)).filter(isTold).map(shownText))].join('\n')
  } catch {
    return text
  }
}

/** One quiet line; what was asked and answered lies folded below. */
export function StepLine({ phase, block }: ToolViewProps) {
  const call = block.kind === 'settled' ? block.call : block
  const isError = block.kind === 'settled' && block.isError
  const answer =
    block.kind === 'settled' ? block.content.map(part => (part.type === 'text' ? outcomeOf(part.text) : part.path)) : []
  const subject = subjectOf(call.argsRaw)
  const line = (
    <>
      {phase !== 'result' && <Spinner />}
      {isError && <CircleAlert className="icon" />}
      <span>{call.label || (phase === 'preparing' ? '准备下一步' : call.name)}</span>
      {subject && <span className="subject cut">{subject}</span>}
      {isError && <span>未完成</span>}
    </>
  )
  const fields = fieldsOf(call.argsRaw)
  const outcome = answer.filter(Boolean).join('\n')
  if (phase === 'preparing' || (!fields.length && !outcome)) return <div className="step">{line}</div>
  return (
    <details className="step-more">
      <summary className="step">
        {line}
        <ChevronDown className="icon fold" />
      </summary>
      <dl>
        {fields.map(([name, value]) => (
          <div key={name}>
            {words[name] && <dt>{words[name]}</dt>}
            <dd>{cut(value)}</dd>
          </div>
        ))}
        {outcome && <dd className="outcome">{cut(outcome)}</dd>}
      </dl>
    </details>
  )
}

/** A call in the form that its own view takes, or else the quiet line. */
export const Step = memo(({ item }: { item: ItemOf<'step'> }) => {
  const props = useMemo<ToolViewProps>(() => {
    const { name, label, argsRaw, phase, isError, content } = item
    const block: ToolViewProps['block'] =
      phase === 'result'
        ? { kind: 'settled', call: { name, label, argsRaw }, isError, content }
        : { kind: 'live', name, label, argsRaw }
    return { phase, block }
  }, [item])
  return <Slot name="tool.call.toolview" slotKey={item.name} props={props} otherwise={<StepLine {...props} />} />
})
