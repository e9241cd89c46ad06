/*
 * Shows a dialog that adds a voice to the signed-in user's library, from a recording or from a
 * description. The outer component holds the dialog and whether the form has unsaved input; the
 * inner one belongs to one account and builds one creation object, which holds the state and sends
 * the requests. State flows from that object's store into the two forms and the footer, and what
 * the user does goes back through its methods. A saved voice first refreshes the library and shows
 * a toast, then reaches the caller, and then the dialog closes.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { PublicUser } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { assetsChanged } from '#ui/creation/cloud/uploads.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { ConsentNote } from '#ui/creation/pieces/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Failure,
  Segments,
} from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { useStore } from '#ui/kit/store.ts'
import { DescriptionForm } from './description-form.tsx'
import { RecordingForm } from './recording-form.tsx'
import {
  canCreate,
  canSaveRecording,
  createLabel,
  descriptionKey,
  isBusy,
  isUnsaved,
  missingInRecording,
  recordingKey,
} from './state.ts'
import { createVoiceCreation } from './voice-creation.ts'
import './creation.css'

type Props = {
  open: boolean
  onOpenChange(open: boolean): void
  /** Called once the new voice is in the library. */
  onSaved(asset: LibraryAsset): void
}

/** Adds a voice to the user's library: from a recording, or from a description. */
export function VoiceCreationDialog({ open, onOpenChange, onSaved }: Props) {
  const session = useSession()
  // Kept here and not in the form, because DialogContent wraps the form and needs the value as a
  // prop.
  const [unsaved, setUnsaved] = useState(false)
  // Without a signed-in user the dialog stays closed even if `open` is true, and the form is not
  // mounted.
  return (
    <Dialog open={open && session.user !== null} onOpenChange={onOpenChange}>
      <DialogContent
        className="voice-creation"
        aria-describedby={undefined}
        // What was picked or typed, and not ordered yet, isn't restored at the next opening.
        holdsWork
        unsaved={unsaved}
      >
        <DialogTitle>添加声音</DialogTitle>
        {session.user && (
          <VoiceCreationForm
            key={accountKey(session)}
            user={session.user}
            generation={session.generation}
            onUnsaved={setUnsaved}
            onSaved={asset => {
              // The caller gets the asset before it is told to close.
              onSaved(asset)
              onOpenChange(false)
            }}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

type FormProps = Pick<Props, 'onSaved'> & {
  user: PublicUser
  generation: number
  onUnsaved(unsaved: boolean): void
}

/** The dialog's content for one account. */
function VoiceCreationForm({ user, generation, onUnsaved, onSaved }: FormProps) {
  // The creation object is built once, so handing it `onSaved` directly would tie it to the first
  // render's callback. This wrapper calls the latest one.
  const saved = useEffectEvent(onSaved)
  // The initializer runs at mount, so `user` and `generation` stay fixed for this object. The
  // `key` on the form mounts a fresh one when the account key changes.
  const [creation] = useState(() =>
    createVoiceCreation({
      ...voiceApi,
      user,
      generation,
      selectLocal: cloudApi.selectLocal,
      job: cloudApi.job,
      storage: { recordings: pageStorage(recordingKey('')), descriptions: pageStorage(descriptionKey('')) },
      saved(asset) {
        assetsChanged()
        toast.success('声音已保存')
        saved(asset)
      },
    }),
  )
  // Closing at unmount matters because the object polls jobs on timers, which would otherwise go
  // on without a form.
  useEffect(() => {
    creation.open()
    return creation.close
  }, [creation])

  const state = useStore(creation.store)
  const { mode, describes, preparing, saveIntent, doing } = state
  const unsaved = isUnsaved(state)
  // Reported from an effect, since a parent's state must not be set while this component renders.
  useEffect(() => onUnsaved(unsaved), [unsaved, onUnsaved])
  const isRecording = mode === 'recording'
  // An empty message falls through to the trouble with the clip, which shows only in recording
  // mode, so it doesn't appear under the description form.
  const trouble = state.message || (isRecording && state.clipTrouble)
  // While its own request runs, the main button is marked busy and not disabled. A stored
  // `saveIntent` turns saving into asking for the result of the earlier order.
  return (
    <>
      <Segments
        label="添加方式"
        value={mode}
        options={[
          { value: 'recording', label: '上传音色' },
          ...(describes ? [{ value: 'description' as const, label: '描述创建' }] : []),
        ]}
        onChange={creation.show}
      />
      {isRecording ? (
        <RecordingForm state={state} creation={creation} />
      ) : (
        <DescriptionForm state={state} creation={creation} />
      )}
      {trouble && <Failure title="声音还未添加" cause={trouble} />}
      <DialogFooter>
        {isRecording && <ConsentNote to="voice" status={isBusy(state) || preparing ? '' : missingInRecording(state)} />}
        <DialogClose asChild>
          <Button variant="outline">关闭</Button>
        </DialogClose>
        {isRecording ? (
          <Button
            variant={state.preparation?.reference || saveIntent ? 'default' : 'secondary'}
            busy={doing === 'save'}
            disabled={doing !== 'save' && !canSaveRecording(state)}
            onClick={() => void creation.recording.save()}
          >
            {saveIntent ? '查询保存结果' : '保存并使用'}
          </Button>
        ) : (
          <Button
            variant={state.candidates.length ? 'secondary' : 'default'}
            busy={doing === 'create'}
            disabled={doing !== 'create' && !canCreate(state)}
            // Ignores the second half of a double click, which would order and pay for another voice.
            onClick={({ detail }) => detail < 2 && void creation.description.create()}
          >
            {createLabel(state)}
          </Button>
        )}
      </DialogFooter>
    </>
  )
}
