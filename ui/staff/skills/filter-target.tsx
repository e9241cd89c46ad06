/*
 * Edits two parts of a filter skill: whom it looks for, and after how many messages it falls back
 * to a default verdict. The controls read from `skill` and pass `put` an object holding just the
 * changed field, so the data itself lives with the caller. In custom mode a builder joins in: it
 * splits the stored expression into tokens, inserts the clicked token at a cursor and hands back
 * the joined string. The cursor is the sole state kept here. Conditions are known by their
 * position, counted from 1, and the formula refers to them by that number.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { FilterSkill } from '#common/staff/skills.ts'
import { Button, Checkbox, NumberInput, RemoveTool, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { FixedRule } from './controls.tsx'
import { fitting, putToken, readFormula } from './formula.ts'

/**
 * `put` takes a partial skill such as `{ mode: 'all' }`. The caller has to merge it into the
 * stored skill, because the other fields are not sent along.
 */
type FilterPartProps = { skill: FilterSkill; put(part: FilterSkill): void }

/** The description of the target customers. */
export function FilterTarget({ skill, put }: FilterPartProps) {
  // The defaults serve display and are not written back: a skill without a mode shows 'any' until
  // the user picks one. The list is never changed in place; `toSpliced`, `with` and the spread all
  // build a new array for `put`.
  const { mode = 'any', conditions = [] } = skill
  return (
    <>
      <Textarea
        aria-label="筛选目标"
        placeholder="简洁描述想要筛选的顾客"
        value={skill.target ?? ''}
        onChange={event => put({ target: event.target.value })}
      />
      <h4>目标解释</h4>
      <Segments
        label="目标解释"
        value={mode}
        options={[
          { value: 'any', label: '任一条件满足' },
          { value: 'all', label: '全部条件满足' },
          { value: 'custom', label: '自定义条件' },
        ]}
        onChange={next => put({ mode: next })}
      />
      {mode === 'custom' && (
        <ConditionFormulaBuilder
          value={skill.expression ?? ''}
          conditions={conditions}
          onChange={expression => put({ expression })}
        />
      )}
      <ol className="stack">
        {conditions.map((condition, index) => {
          // Index 0 gives 第1条目标解释. It names the text box and, with 删除 in front, the remove button,
          // so a screen reader can tell the rows apart.
          const place = `第${index + 1}条目标解释`
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a condition is its place
            <li key={index} className="skill-entry">
              <header className="beside">
                <span className="small quiet">{index + 1} · 目标解释</span>
                <RemoveTool
                  className="push"
                  label={`删除${place}`}
                  onClick={() => put({ conditions: conditions.toSpliced(index, 1) })}
                >
                  <Trash2 className="icon" />
                </RemoveTool>
              </header>
              <Textarea
                aria-label={place}
                placeholder="描述目标条件"
                value={condition}
                onChange={event => put({ conditions: conditions.with(index, event.target.value) })}
              />
            </li>
          )
        })}
      </ol>
      <Button variant="link" className="start" onClick={() => put({ conditions: [...conditions, ''] })}>
        <Plus className="icon" />
        添加目标解释
      </Button>
      <div className="stack skill-switch">
        <Checkbox
          role="switch"
          label="排除广告推销"
          checked={skill.exclude_ads ?? false}
          onChange={exclude_ads => put({ exclude_ads })}
        />
        <p className="small quiet">顾客表达营销推广、寻求合作、广告投放等意向时，认为不符合目标</p>
      </div>
    </>
  )
}

/**
 * Serves as the lowest count the input is given and as the number shown while `turn_count` is null
 * or absent. A displayed 2 may therefore be unsaved.
 */
const TURNS = 2

/** The rules for when the filter has decided. */
export const FilterDone = ({ skill, put }: FilterPartProps) => (
  <>
    <p className="quiet">任意条件达成即筛选完成，之后不再进入筛选技能</p>
    <FixedRule label="判断出是否为目标顾客" />
    <div className="skill-turns">
      <FixedRule label="当发出" />
      <NumberInput
        aria-label="筛选默认判断轮次"
        min={TURNS}
        empty={null}
        value={skill.turn_count ?? TURNS}
        onChange={turn_count => put({ turn_count })}
      />
      <span>条消息没有判断结果，默认符合目标</span>
    </div>
  </>
)

type ConditionFormulaBuilderProps = {
  /**
   * The formula as stored text; an empty string yields no tokens.
   */
  value: string
  /**
   * Just the length matters here: the buttons show numbers, not the texts of the conditions.
   */
  conditions: readonly string[]
  /**
   * Receives the whole new formula, and an empty string after clearing.
   */
  onChange(formula: string): void
}

/**
 * These must match the keys that `fitting` returns and the characters `readFormula` accepts. A
 * sign missing from the first would leave its button disabled; one missing from the second would
 * vanish the next time the formula is read.
 */
const signs = ['且', '或', '(', ')'] as const

/** Combines numbered conditions into a formula by clicking. New parts are inserted at the cursor. */
export function ConditionFormulaBuilder({ value, conditions, onChange }: ConditionFormulaBuilderProps) {
  // Read afresh on each render, so the string stays the single source. "1 且 (2 或 3)" gives seven
  // tokens, with or without the spaces, and "12" stays one token.
  const tokens = readFormula(value)
  /** Null: at the end. */
  const [place, setPlace] = useState<number | null>(null)
  // The clamp matters when the formula becomes shorter from outside: a place of 5 with three
  // tokens left gives 3.
  const cursor = Math.min(place ?? tokens.length, tokens.length)
  // Decides which buttons are enabled. For "1 且" with the cursor at 2 an operand is due, so
  // numbers and "(" are open while ")", 且 and 或 are disabled.
  const fits = fitting(tokens, cursor)

  // Inserts at the cursor and steps past the new token, so clicks in a row read from left to
  // right: "1 且" with the cursor at 2 and token "2" becomes "1 且 2" with the cursor at 3. It does
  // not check the token; the disabled buttons do that.
  function put(token: string) {
    onChange(putToken(tokens, cursor, token))
    setPlace(cursor + 1)
  }
  // A gap between tokens that can be clicked. Three tokens have four gaps, 0 to 3, and the spoken
  // label counts them from 1.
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
            // Back to following the end. A leftover place of 2 would put the cursor in the middle
            // if a formula of five tokens arrived from outside.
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
