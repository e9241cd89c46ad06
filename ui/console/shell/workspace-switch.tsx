/*
 * Shows the current enterprise on a button and lists the enterprises to choose from in a popover.
 * The query is enabled only while the popover is open, so nothing is requested before the user
 * opens it. An error is shown only as long as there is no list; a list that has arrived stays
 * visible when a later request fails. Switching itself is left to `onChoose`.
 */
import { ChevronsUpDown } from 'lucide-react'
import { useState } from 'react'
import type { Workspace } from '#common/console/access.ts'
import { Button, Popover, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'
import { useWorkspaces } from './use-console.ts'

type WorkspaceSwitchProps = { userId: string; current: Workspace; onChoose(id: string): void }

export function WorkspaceSwitch({ userId, current, onChoose }: WorkspaceSwitchProps) {
  const [open, setOpen] = useState(false)
  const { data, error, refetch } = useWorkspaces(userId, open)
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <button type="button" className="row" aria-label="切换企业" title={current.name}>
          <span className="cut">{current.name}</span>
          <ChevronsUpDown className="icon push" />
        </button>
      </PopoverTrigger>
      <PopoverContent side="top" align="start" className="stack workspaces" aria-label="选择要切换的企业">
        <b>选择要切换的企业</b>
        {!data && !error && <p className="quiet">正在加载企业…</p>}
        {!data && error && (
          <div className="stack" role="alert">
            <p>{error.message}</p>
            <Button variant="secondary" size="sm" onClick={() => void refetch()}>
              重试
            </Button>
          </div>
        )}
        {data?.items.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            className="row cut"
            aria-current={id === current.id || undefined}
            onClick={() => {
              setOpen(false)
              // The current enterprise is marked but can still be clicked, so the caller may get
              // the id that is already in use.
              onChoose(id)
            }}
          >
            {name}
            {id === current.id && '（当前）'}
          </button>
        ))}
      </PopoverContent>
    </Popover>
  )
}
