import { X } from 'lucide-react'
import { useState } from 'react'
import type { ConditionValue } from '#common/channels/flows/records.ts'
import { automationLimits } from '#common/channels/flows/vocabularies.ts'
import { Input, onEnter } from '#ui/kit/parts/index.ts'

export type KeywordListInputProps = {
  /** A list, one keyword as a plain text, or nothing. */
  value: ConditionValue | undefined
  onChange(keywords: string[]): void
  /** The row that it stands in, from 1. */
  place: number
}

const keywordsIn = (value: ConditionValue | undefined): string[] =>
  Array.isArray(value) ? value.map(String) : value ? [String(value)] : []

/** Words that a message is searched for. */
export function KeywordListInput({ value, onChange, place }: KeywordListInputProps) {
  const [typed, setTyped] = useState('')
  const keywords = keywordsIn(value)
  function add() {
    const keyword = typed.trim()
    if (!keyword || keywords.includes(keyword) || keywords.length >= automationLimits.keywords) return
    onChange([...keywords, keyword])
    setTyped('')
  }
  return (
    <>
      {keywords.length > 0 && (
        <ul className="keyword-tags">
          {keywords.map((keyword, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a keyword is its place; the same may be stored twice
            <li key={index} className="tag">
              <span className="cut" title={keyword}>
                {keyword}
              </span>
              <button
                type="button"
                aria-label={`移除关键词 ${keyword}`}
                onClick={({ detail }) => detail < 2 && onChange(keywords.toSpliced(index, 1))}
              >
                <X className="icon" />
              </button>
            </li>
          ))}
        </ul>
      )}
      <Input
        aria-label={`条件关键词输入 ${place}`}
        placeholder="输入..."
        maxLength={automationLimits.text}
        value={typed}
        onChange={event => setTyped(event.target.value)}
        onKeyDown={onEnter(add)}
        // Whoever forgets to press Enter would save, and believe that the keyword is there.
        onBlur={add}
      />
    </>
  )
}
