/*
 * Loads which AI staff are bound to a knowledge space, lets the user change the selection and
 * writes it back as a whole. BindingForm owns the request, the draft and the saving; StaffPicker
 * holds no selection itself but reports each new list of ids through onChange. The revision that
 * the draft is based on travels with the write, so saving is impossible until the binding has
 * loaded. After a successful write the dialog closes and the console data is refreshed.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, X } from 'lucide-react'
import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { searchedText } from '#common/checks.ts'
import type { SpaceStaffBinding } from '#common/staff/knowledge.ts'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { consoleKey, useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { DialogTitle, intoView, Popover, PopoverAnchor, PopoverContent } from '#ui/kit/parts/index.ts'
import { type DialogForm, FormDialog, FormFoot } from '../../shared/form-save.tsx'
import type { KnowledgeSpace } from './spaces.ts'

type SpaceStaffDialogProps = { open: boolean; space: KnowledgeSpace; onClose(): void }

/** Selects the AI staff who use a space. */
export const SpaceStaffDialog = ({ open, space, onClose }: SpaceStaffDialogProps) => (
  <FormDialog open={open} onClose={onClose}>
    {form => (
      <>
        <DialogTitle>编辑关联 AI 员工</DialogTitle>
        <BindingForm space={space} {...form} />
      </>
    )}
  </FormDialog>
)

/** Makes a record of each revision, as `useRecordDraft` requires. */
const recordOf = (binding: SpaceStaffBinding) => ({ ...binding, id: binding.revision, version: 1 })

type BindingFormProps = Pick<SpaceStaffDialogProps, 'space'> & DialogForm

function BindingForm({ space, saving, onClose }: BindingFormProps) {
  // Reading and writing use the same path; as const keeps its literal type instead of widening it
  // to string.
  const path = `/knowledge-spaces/${space.id}/staff` as const
  const refresh = useConsoleRefresh()
  const { data, error } = useQuery({
    queryKey: consoleKey('knowledge-staff', space.id),
    queryFn: () => customerRequest('GET', path),
    select: recordOf,
    // No cache: every opening loads the current state.
    gcTime: 0,
  })
  // base is the loaded binding that the draft started from, and it is missing until then. The
  // picker and the save button are disabled as long as it is.
  const { base, value, change } = useRecordDraft({
    stored: data,
    // Gives an empty selection without a binding, so the picker can be drawn while loading.
    draftOf: binding => ({ staff_ids: binding?.staff_ids ?? [] }),
  })

  async function save() {
    if (!base) return
    // Takes the revision from base and not from data: it has to belong to the state that the user
    // has edited, even if the query has newer data.
    const body = { ...value, expected_revision: base.revision }
    // A write that didn't succeed keeps the dialog open, and the draft with it.
    if (!(await saving.run(() => customerRequest('PUT', path, body)))) return
    onClose()
    await refresh()
  }
  return (
    <>
      <div className="field">
        <span>关联 AI 员工</span>
        <StaffPicker
          items={data?.items ?? []}
          value={value.staff_ids}
          disabled={!base || saving.busy}
          onChange={staff_ids => {
            // A changed selection makes the message of the last attempt outdated.
            change({ staff_ids })
            saving.setError('')
          }}
        />
        <small>{!base && !error ? '正在加载…' : `已选择 ${value.staff_ids.length} 个 AI 员工`}</small>
      </div>
      {!base && error && (
        <p className="trouble" role="alert">
          {error.message}
        </p>
      )}
      <FormFoot saving={saving} disabled={!base} onCancel={onClose} onConfirm={() => void save()} />
    </>
  )
}

type Named = { id: string; name: string }

type StaffPickerProps = {
  items: readonly Named[]
  value: readonly string[]
  disabled: boolean
  onChange(ids: string[]): void
}

/**
 * Names both the popover and the listbox in it for screen readers.
 */
const LIST_LABEL = 'AI 员工'

/** A combobox that shows the selected staff as removable tags. */
function StaffPicker({ items, value, disabled, onChange }: StaffPickerProps) {
  const listId = useId()
  const field = useRef<HTMLDivElement>(null)
  const input = useRef<HTMLInputElement>(null)
  const [words, setWords] = useState('')
  // What the user wants; isOpen below tells whether the list is really shown.
  const [open, setOpen] = useState(false)
  // Index of the marked option in found, not in items; -1 marks none.
  const [at, setAt] = useState(-1)
  const wanted = searchedText(words).toLowerCase()
  // Ignores case on both sides. An empty search keeps all items, because every text includes the
  // empty one.
  const found = items.filter(({ name }) => name.toLowerCase().includes(wanted))
  // Without a match the popover disappears although open stays true, so there is never an empty
  // list on screen.
  const isOpen = open && found.length > 0 && !disabled
  const marked = isOpen ? found[at] : undefined

  // Drops the mark on each opening, closing and typed character, since the same index could mean
  // somebody else in a newly filtered list.
  function turn(next: boolean) {
    setOpen(next)
    setAt(-1)
  }
  // Removes a selected id or appends a new one: with a and b selected, toggling a leaves b, and
  // toggling c gives a, b, c. Focus goes back to the input because the pressed button may vanish
  // with its tag.
  function toggle(id: string) {
    if (disabled) return
    onChange(value.includes(id) ? value.filter(each => each !== id) : [...value, id])
    input.current?.focus()
  }
  // Focus stays in the input while the arrows move the mark, which aria-activedescendant
  // announces. On a closed list ArrowDown opens it at the first option and ArrowUp is left alone.
  function press(event: KeyboardEvent) {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' && isOpen ? -1 : 0
    if (step !== 0) {
      event.preventDefault()
      setOpen(true)
      // Adding the length wraps the index around. With three options, down from 2 gives (2 + 1 +
      // 3) % 3 = 0, and up from 0 gives (0 - 1 + 3) % 3 = 2.
      setAt(isOpen ? (at + step + found.length) % found.length : 0)
    }
    // Enter is taken over only with a marked option; otherwise it keeps its usual effect.
    if (event.key === 'Enter' && marked) {
      event.preventDefault()
      toggle(marked.id)
    }
  }

  return (
    <Popover open={isOpen} onOpenChange={turn}>
      <PopoverAnchor asChild>
        {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: leads to the field in it */}
        <div
          ref={field}
          className="input staff-picker"
          onClick={() => {
            if (disabled) return
            turn(true)
            input.current?.focus()
          }}
        >
          {value.map(id => {
            // A selected id that isn't among the items is shown as the id itself, so it stays
            // visible and can be removed.
            const name = items.find(item => item.id === id)?.name ?? id
            return (
              <span key={id} className="tag">
                <StaffInitial name={name} />
                <span className="cut">{name}</span>
                <button
                  type="button"
                  aria-label={`移除${name}`}
                  disabled={disabled}
                  onClick={event => {
                    // Otherwise the click would reach the surrounding field, which opens the list.
                    event.stopPropagation()
                    toggle(id)
                  }}
                >
                  <X className="icon" />
                </button>
              </span>
            )
          })}
          <input
            ref={input}
            role="combobox"
            aria-label="关联 AI 员工"
            aria-autocomplete="list"
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-activedescendant={marked && listId + marked.id}
            placeholder={value.length === 0 ? '请选择 AI 员工' : undefined}
            autoComplete="off"
            value={words}
            disabled={disabled}
            onChange={event => {
              setWords(event.target.value)
              turn(true)
            }}
            onKeyDown={press}
          />
        </div>
      </PopoverAnchor>
      <PopoverContent
        align="start"
        className="checklist"
        aria-label={LIST_LABEL}
        onOpenAutoFocus={event => event.preventDefault()}
        onCloseAutoFocus={event => event.preventDefault()}
        onInteractOutside={event => {
          // The field lies outside the popover's content, so a press on it or its tags would count
          // as outside and close the list that the field's own click opens.
          if (event.target instanceof Node && field.current?.contains(event.target)) event.preventDefault()
        }}
      >
        <div id={listId} role="listbox" aria-label={LIST_LABEL} aria-multiselectable="true" className="options">
          {found.map(({ id, name }, place) => (
            <button
              key={id}
              ref={place === at ? intoView : undefined}
              id={listId + id}
              type="button"
              role="option"
              className="row"
              tabIndex={-1}
              aria-selected={value.includes(id)}
              data-highlighted={place === at || undefined}
              onMouseDown={event => event.preventDefault()}
              onClick={() => toggle(id)}
            >
              <StaffInitial name={name} />
              <span className="cut">{name}</span>
              {value.includes(id) && <Check className="icon push" />}
            </button>
          ))}
        </div>
      </PopoverContent>
    </Popover>
  )
}

/** The first character of a name as an avatar. It is hidden from screen readers where the full name follows. */
export const StaffInitial = ({ name, titled }: { name: string; titled?: boolean }) => (
  <span className="avatar staff-initial" {...(titled ? { role: 'img', title: name } : { 'aria-hidden': true })}>
    {[...name][0]}
  </span>
)
