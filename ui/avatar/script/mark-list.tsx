import { X } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import type { VoiceAnnotation } from '#common/creation/voice.ts'
import { annotationLabel } from '#ui/creation/model/voice/annotations.ts'
import { oneStop } from '#ui/kit/parts/index.ts'
import type { ScriptEditor } from './model/editor.ts'
import { menuOf } from './model/menus.ts'

type Props = { annotations: readonly VoiceAnnotation[]; editor: ScriptEditor }

/** All marks, in the order in which they were made. */
export const MarkList = ({ annotations, editor }: Props) =>
  annotations.length > 0 && (
    <ul ref={oneStop} className="marks scrolls">
      {annotations.map(mark => (
        <Entry key={mark.id} id={mark.id} source={mark.source} label={annotationLabel(mark)} editor={editor} />
      ))}
    </ul>
  )

type EntryProps = { id: string; source: string; label: string; editor: ScriptEditor }

/** Typing moves marks along, which changes nothing of what is shown of them here. */
const Entry = memo(function Entry({ id, source, label, editor }: EntryProps) {
  function open({ currentTarget }: MouseEvent) {
    const mark = editor.store.read().script.annotations.find(mark => mark.id === id)
    if (!mark) return
    editor.selectAnnotation(mark)
    editor.openAnnotationMenu(menuOf(mark), currentTarget.getBoundingClientRect(), mark, mark)
  }
  function remove({ currentTarget, detail }: MouseEvent) {
    const entry = currentTarget.parentElement
    const neighbour = entry?.nextElementSibling ?? entry?.previousElementSibling
    const next = neighbour?.querySelector<HTMLElement>(':scope > :last-child')
    editor.removeAnnotation(id)
    // By keyboard: the next one can be taken away at once.
    if (detail === 0) next?.focus()
  }
  return (
    <li className="tag">
      <button type="button" className="cut" onClick={open}>
        {source && `${source} · `}
        {label}
      </button>
      <button
        type="button"
        aria-label={`删除${label}`}
        // Who deletes with the mouse goes on writing where the caret is.
        onMouseDown={event => event.preventDefault()}
        onClick={remove}
      >
        <X className="icon" />
      </button>
    </li>
  )
})
