/*
 * Shows each attachment as a tag whose look follows from two optional fields: `part` marks a
 * finished upload, `failure` a failed one, and a spinner stands for neither. It holds no state:
 * the remove button passes the entry's key to the caller, which has to drop it from `entries`.
 */
import { CircleAlert, FileText, X } from 'lucide-react'
import { Spinner } from '#ui/kit/parts/buttons.tsx'
import { LazyPicture } from '#ui/kit/parts/pictures.tsx'
import { fileAddress } from '../files/addresses.ts'
import { useSessionId } from '../services/use-page.ts'
import type { Attachment } from './drafts.ts'

/** The files that go with the next message. */
export function Attachments({ entries, onRemove }: { entries: readonly Attachment[]; onRemove(key: string): void }) {
  // A part carries only its path, so the picture's address needs the session's id too.
  const sessionId = useSessionId()
  return (
    <ul className="attachments scrolls">
      {entries.map(({ key, name, part, failure }) => (
        <li key={key} className="tag" data-failed={failure ? '' : undefined}>
          {part?.type === 'image' && <LazyPicture src={fileAddress(sessionId, part.path)} alt="" />}
          {part?.type === 'file' && <FileText className="icon" />}
          {failure && <CircleAlert className="icon" />}
          {!part && !failure && <Spinner />}
          <span className="cut" title={name}>
            {name}
          </span>
          {failure && <span role="alert">{failure}</span>}
          <button type="button" aria-label={`移除${name}`} onClick={() => onRemove(key)}>
            <X className="icon" />
          </button>
        </li>
      ))}
    </ul>
  )
}
