import { ChevronDown, CircleAlert } from 'lucide-react'
import { memo, useMemo } from 'react'
import { withoutBidiControls } from '#common/file-names.ts'
import { Spinner } from '#ui/kit/parts/buttons.tsx'
import type { ToolViewProps } from '../contract.ts'
import { nameOf } from '../file-addresses.ts'
import { Slot } from '../services/slots.tsx'
import type { ItemOf } from '../talk/item.ts'
import { subjectOf } from '../talk/item.ts'

const longest = 4000
/** The beginning of a text, which may hold the names of files. */
function shownPart(text: string): string {
  const plain = withoutBidiControls(text)
  return plain.length > longest ? `${plain.slice(0, longest)}…` : plain
}

/** User-friendly labels of arguments; others are shown without a label. */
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

/** Collects all strings of a value, without JSON syntax and field names. */
function textsOf(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : []
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsOf) : []
}

/** Unlabelled arguments are shown only if they contain Chinese: ids and codes mean nothing to the user. */
const isTold = (text: string) => /\p{Script=Han}/u.test(text)

/** Shortens an absolute path to the file's name. */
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

/** Makes a tool's result readable: the program's tools return JSON, or an error code before the message. */
function outcomeOf(text: string): string {
  if (!/^\s*[{[]/.test(text)) return text.replace(/^[A-Z][A-Z\d_]+: (?=\p{Script=Han})/u, '')
  try {
    return [...new Set(textsOf(JSON.parse(text)).filter(isTold).map(shownText))].join('\n')
  } catch {
    return text
  }
}

/** A tool call in one line; arguments and result can be unfolded. */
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
            <dd>{shownPart(value)}</dd>
          </div>
        ))}
        {outcome && <dd className="outcome">{shownPart(outcome)}</dd>}
      </dl>
    </details>
  )
}

/** A tool call, shown by the component registered for the tool or else as a line. */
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
