/*
 * Lets the user pick an industry, or none, as a draft that is stored only on confirmation. The
 * draft remembers which `open` and `industryId` it was made for and starts over when either
 * changes. If saving fails, the dialog stays open with the choice and a message.
 */
import { useState } from 'react'
import type { LibraryIndustry } from '#common/cloud/answers/discovery.ts'
import { ChoiceDialog, FailedFace, Failure, LoadingFace, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { IndustryPicture } from './pieces.tsx'

type Props = {
  open: boolean
  onOpenChange(open: boolean): void
  industries: readonly LibraryIndustry[]
  /** The stored preference. */
  industryId: string | null
  loading: boolean
  error: boolean
  /**
   * Called from the failure face, which replaces the grid while `error` is set and nothing is
   * loading.
   */
  onRetry(): void
  /** Answers whether the choice was saved. */
  onSave(id: string | null): boolean
}

export function IndustryPreferenceDialog(props: Props) {
  const { open, onOpenChange, industries, industryId, loading, error, onRetry, onSave } = props
  const fresh = { open, stored: industryId, choice: industryId, failed: false }
  const [draft, setDraft] = useState(fresh)
  // Setting state while rendering makes React render again at once, before the outdated draft is
  // shown. It can't loop, since `fresh` carries the very values that are compared.
  if (draft.open !== open || draft.stored !== industryId) setDraft(fresh)
  const { choice, failed } = draft
  // Built from `fresh`, so a new choice also clears the message of a failed save.
  const choose = (id: string | null) => () => setDraft({ ...fresh, choice: id })
  return (
    <ChoiceDialog
      open={open}
      className="industry-preference"
      title="设置我的行业"
      text="以后一进来，就能看到这个行业的最新爆款文案。"
      failure={failed && <Failure title="保存行业失败，请重试" />}
      confirmLabel="保存行业"
      confirmDisabled={loading || error || (choice !== null && !industries.some(({ id }) => id === choice))}
      onConfirm={() => (onSave(choice) ? onOpenChange(false) : setDraft({ ...draft, failed: true }))}
      onClose={() => onOpenChange(false)}
    >
      {loading ? (
        <LoadingFace label="正在加载行业..." />
      ) : error ? (
        <FailedFace title="行业加载失败" onRetry={onRetry} />
      ) : (
        <div className="stack">
          <MediaGrid label="行业" least={200}>
            {industries.map(({ id, name }) => (
              <MediaCard
                key={id}
                picture={<IndustryPicture name={name} />}
                ratio="20 / 11"
                title={name}
                chosen={id === choice}
                onClick={choose(id)}
              />
            ))}
          </MediaGrid>
          <button type="button" className="choice" aria-pressed={choice === null} onClick={choose(null)}>
            暂不设置行业，显示全部行业
          </button>
        </div>
      )}
    </ChoiceDialog>
  )
}
