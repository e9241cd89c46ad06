import { useState } from 'react'
import { Button } from '#ui/kit/parts/index.ts'
import { fitting, putToken, readFormula } from './formula.ts'

type ConditionFormulaBuilderProps = {
  value: string
  conditions: readonly string[]
  onChange(formula: string): void
}

const signs = ['且', '或', '(', ')'] as const

/** Puts numbered conditions together by pressing, at a cursor that stands where the user last put it. */
export function ConditionFormulaBuilder({ value, conditions, onChange }: ConditionFormulaBuilderProps) {
  const tokens = readFormula(value)
  /** Null is the end, wherever that is. */
  const [place, setPlace] = useState<number | null>(null)
  const cursor = Math.min(place ?? tokens.length, tokens.length)
  const fits = fitting(tokens, cursor)

  function put(token: string) {
    onChange(putToken(tokens, cursor, token))
    setPlace(cursor + 1)
  }
  const caret = (at: number) => (
    <button
      type="button"
      className="formula-caret"
      aria-label={`定位光标${at + 1}`}
      aria-pressed={at === cursor}
      onClick={() => setPlace(at)}
    >
      │
    </button>
  )
  return (
    <div className="stack formula">
      <div className="formula-line">
        {/* biome-ignore lint/a11y/useSemanticElements: a line of text with places in it, no set of fields */}
        <div role="group" aria-label="组合公式">
          {tokens.map((token, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: tokens repeat, and one is its place
            <span key={at}>
              {caret(at)}
              <span className="formula-token">
                {token}
                {/^\d/.test(token) && <small>目标解释</small>}
              </span>
            </span>
          ))}
          {caret(tokens.length)}
        </div>
        <Button
          variant="link"
          className="small"
          disabled={tokens.length === 0}
          onClick={() => {
            onChange('')
            setPlace(null)
          }}
        >
          清空
        </Button>
      </div>
      <dl>
        <dt>目标解释</dt>
        <dd>
          {conditions.map((_, index) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: a condition is its number
              key={index}
              type="button"
              className="choice"
              disabled={!fits.number}
              onClick={() => put(String(index + 1))}
            >
              {index + 1} 目标解释
            </button>
          ))}
        </dd>
        <dt>运算符</dt>
        <dd>
          {signs.map(sign => (
            <button key={sign} type="button" className="choice" disabled={!fits[sign]} onClick={() => put(sign)}>
              {sign}
            </button>
          ))}
        </dd>
      </dl>
    </div>
  )
}
