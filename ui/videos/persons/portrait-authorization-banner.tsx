/*
 * Offers a way on after a video failed for want of a portrait authorisation: it shows the failure
 * and opens the library dialog in its authorisation-only form. The failure's code is read from the
 * active project's draft in the workspace, while the photos come from the form that is passed in.
 * A photo selected in the dialog goes through `take` into the form's references; starting the
 * generation again is left to the user.
 */
import { useState } from 'react'
import { isRecord } from '#common/checks.ts'
import { cleanBridgeError } from '#common/failure.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { applyPortraitAuthorization } from '#ui/creation/model/form/intents.ts'
import { generationFailureMessage, isPortraitAuthorizationRequired } from '#ui/creation/model/requests/settling.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Failure } from '#ui/kit/parts/index.ts'
import { PortraitLibraryDialog } from './library/portrait-library-dialog.tsx'
import type { PortraitPhoto } from './rules.ts'

type PortraitAuthorizationBannerProps = {
  form: CreationForm
  /** The controller's `update`. */
  onChange(change: Partial<CreationForm>): void
}

/** Shown above the form when the last video failed because a person in a photo hasn't given the authorisation. */
export function PortraitAuthorizationBanner({ form, onChange }: PortraitAuthorizationBannerProps) {
  const { active, busy, patchDraft } = useCreationWorkspace()
  const [open, setOpen] = useState(false)
  const failure = active?.draft.generationFailure
  // The stored failure may have any shape, so it is checked before `code` is read.
  const code = isRecord(failure) ? failure.code : undefined
  // Has to stay below the hooks, which must run in the same order at each render.
  if (!isPortraitAuthorizationRequired(code)) return null

  function take(photo: PortraitPhoto) {
    try {
      // Only `refs` is handed on, so the form's other fields keep their values. An error thrown
      // here skips the patch and the success message.
      onChange({ refs: applyPortraitAuthorization(form, photo).refs })
      patchDraft({ videoIntent: undefined, generationFailure: undefined }, active?.id)
      toast.success('照片已通过形象校验，请确认后重新生成')
    } catch (error) {
      toast.error(cleanBridgeError(error, '形象校验未完成'))
    }
  }

  return (
    <>
      <Failure
        className="authorisation-banner"
        title={generationFailureMessage(String(code))}
        cause="也可在本页更换数字人或参考素材后重新生成，已填内容和原任务记录会保留。"
        action={
          <Button size="sm" variant="outline" disabled={busy} onClick={() => setOpen(true)}>
            完成本人形象授权
          </Button>
        }
      />
      <PortraitLibraryDialog open={open} onOpenChange={setOpen} authorizationOnly photos={form.refs} onSelect={take} />
    </>
  )
}
