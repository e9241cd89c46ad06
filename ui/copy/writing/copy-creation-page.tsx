import { useEffect, useRef, useState } from 'react'
import type { CopyCreationMode } from '#ui/creation/model/workflow/copy-records.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { CopyReferenceWorkspace } from '../reference/copy-reference-workspace.tsx'
import { useTextWork } from '../requests/index.ts'
import { Chooser } from './chooser.tsx'
import { CompanionReferenceEditor } from './companion-reference-editor.tsx'
import { createWriting } from './controller.ts'
import { BackToChooser, WritingForm } from './writing-form.tsx'
import './writing.css'

/** The first step of a digital-human video: three ways to a copy. */
export function CopyCreationPage({ mode }: { mode?: 'reference' | CopyCreationMode }) {
  const { companionReference: reference } = useWorkflow().state
  const [error, setError] = useState('')
  const shown = useRef(mode)
  useEffect(() => {
    shown.current = mode
    return () => {
      shown.current = undefined
      // What has failed while the chooser was shown is still to be read.
      if (mode) setError('')
    }
  }, [mode])
  const writing = createWriting({
    ...useTextWork(),
    shownMode: () => shown.current,
    showError: setError,
    open: to => navigate({ to }),
  })

  if (mode === 'hooks' || mode === 'idea') return <WritingForm key={mode} mode={mode} writing={writing} error={error} />
  if (mode === 'reference' && reference && reference.mode !== 'original')
    return <CompanionReferenceEditor reference={reference} writing={writing} error={error} />
  return mode === 'reference' ? <CopyReferenceWorkspace back={<BackToChooser />} /> : <Chooser />
}
