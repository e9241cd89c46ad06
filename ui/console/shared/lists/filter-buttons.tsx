import { Button } from '#ui/kit/parts/index.ts'

export type FilterButtonsProps = { onReset(): void; onSearch(): void; disabled?: boolean }

/** The end of a filter: what is typed counts once "搜索" is pressed. */
export const FilterButtons = ({ onReset, onSearch, disabled }: FilterButtonsProps) => (
  <>
    <Button variant="ghost" size="sm" onClick={onReset}>
      重置
    </Button>
    <Button variant="secondary" size="sm" disabled={disabled} onClick={onSearch}>
      搜索
    </Button>
  </>
)
