/*
 * Shows the form for a filter skill's target and its conditions, and the rules for when filtering
 * ends. Values come in through `skill`, and an edit goes out through `put` as an object with the
 * one changed field; nothing is kept in local state. The formula builder appears in custom mode
 * alone and gets the same conditions as the list below it, so its numbers match the rows.
 */
import { Plus, Trash2 } from 'lucide-react'
import type { FilterSkill } from '#common/staff/skills.ts'
import { Button, Checkbox, NumberInput, RemoveTool, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { FixedRule } from '../panel/fixed-rule.tsx'
import { ConditionFormulaBuilder } from './condition-formula-builder.tsx'

/**
 * Both components share this contract: `put` gets a fragment, for example `{ exclude_ads: true }`,
 * and whoever supplies it must keep the fields that are left out.
 */
type FilterPartProps = { skill: FilterSkill; put(part: FilterSkill): void }

/** Whom the shop is looking for. */
export function FilterTarget({ skill, put }: FilterPartProps) {
  // An unset mode selects 'any', and a missing list is treated as empty so that mapping and adding
  // work without further checks.
  const { mode = 'any', conditions = [] } = skill
  // Switching the mode sends `mode` alone. The expression is not cleared, so the builder can show
  // it again when the user returns to custom.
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
          // Counted from 1 like the visible number and the builder's buttons: index 2 is 第3条目标解释.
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

const TURNS = 2

/** When a customer has been judged. */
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
