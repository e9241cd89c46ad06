import { useState } from 'react'
import type { ConditionValue } from '#common/channels/flows/records.ts'
import { automationLimits } from '#common/channels/flows/vocabularies.ts'
import { KeywordTags } from '#ui/console/shared/keywords.tsx'
import { Input, onEnter, onLeave } from '#ui/kit/parts/index.ts'

type KeywordListInputProps = {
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
      <KeywordTags className="keyword-tags" keywords={keywords} removeLabel="移除关键词" onChange={onChange} />
      <Input
        aria-label={`条件关键词输入 ${place}`}
        placeholder="输入..."
        maxLength={automationLimits.text}
        value={typed}
        onChange={event => setTyped(event.target.value)}
        onKeyDown={onEnter(add)}
        // Whoever forgets to press Enter would save, and believe that the keyword is there.
        onBlur={onLeave(add)}
      />
    </>
  )
}
