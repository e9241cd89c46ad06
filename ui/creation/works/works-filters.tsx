/*
 * Offers the status segments, the filter for works not yet downloaded and the title search, and
 * passes each choice to the list, which loads anew from the first page. The typed text stays here
 * and reaches the list only on submitting or when the field is emptied.
 */
import { Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { Checkbox, Input, Segments, Tool } from '#ui/kit/parts/index.ts'
import { WORKS_STATUS_FILTERS } from '../model/works/page.ts'
import type { WorksList, WorksListState } from './works-list.ts'

const filters = WORKS_STATUS_FILTERS.map(([value, label]) => ({ value, label }))

/** Narrows the list down. */
export function WorksFilters({ list, state }: { list: WorksList; state: WorksListState }) {
  const { status, unsaved, keyword } = state
  // Starts from the active keyword, so a remounted field still shows it; later changes of
  // `keyword` don't reach it.
  const [text, setText] = useState(keyword)
  const search = (event: FormEvent) => {
    event.preventDefault()
    void list.search(text)
  }
  return (
    <div className="beside filters">
      <Segments label="生成状态筛选" value={status} options={filters} onChange={list.filter} />
      {status === 'completed' && <Checkbox label="仅看未下载" checked={unsaved} onChange={list.showUnsaved} />}
      <search className="push">
        <form onSubmit={search}>
          <Input
            type="search"
            aria-label="搜索作品名称"
            placeholder="搜索作品名称"
            maxLength={80}
            value={text}
            onChange={({ target }) => {
              setText(target.value)
              // Emptying the field ends a search at once, without submitting; with no search
              // active there is nothing to reload.
              if (!target.value && keyword) void list.search('')
            }}
          />
          <Tool type="submit" label="搜索作品">
            <Search className="icon" />
          </Tool>
        </form>
      </search>
    </div>
  )
}
