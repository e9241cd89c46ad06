/*
 * Holds the state of the upload of a filmed avatar in a hook and draws it in a separate form
 * component. The owner calls the hook and passes its whole result to the form, so the inputs live
 * as long as the owner and not just as long as the form is mounted. Submitting runs `save`, which
 * sends one video or a pair, resets the picks and calls `onSaved`.
 */
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, DialogBody, DialogFooter, Failure, Field, Input } from '#ui/kit/parts/index.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { RecordingGuideCard } from '../guides/recording-guide-card.tsx'
import { SegmentedButtons } from '../layout/controls.tsx'
import { AvatarVideoPicker } from './avatar-video-picker.tsx'
import { ConsentNote } from './consent-note.tsx'

const cameras = ['单镜头', '双镜头'] as const
/**
 * Both are optional because the videos are picked one at a time; `missingOf` decides when there
 * are enough.
 */
type Picked = { front?: File; side?: File }

/** What is filled in to upload a filmed avatar. `onSaved` is told whether two cameras filmed it. */
export function useVideoAvatarUpload(onSaved: (isPair: boolean) => void) {
  const [name, setName] = useState('')
  const [isPair, setIsPair] = useState(false)
  const [picked, setPicked] = useState<Picked>({})
  const [uploading, setUploading] = useState(false)
  const [error, setError] = useState('')

  async function save() {
    // These are the picks of the render in which `save` was created. The pickers are disabled
    // during the upload.
    const { front, side } = picked
    if (uploading || !front) return
    setUploading(true)
    // Removes the message of an earlier attempt, so it doesn't stand beside a running upload.
    setError('')
    try {
      if (!isPair) await cloudApi.upload('avatar', name.trim(), front)
      else if (side) await cloudApi.uploadAvatarPair(name.trim(), front, side)
      else return
      setPicked({})
      if (isPair) setName('')
      toast.success('视频形象已保存')
      // Comes before `finally`, so the owner is called while `uploading` is still true and must
      // not wait for it to be false.
      onSaved(isPair)
    } catch (failure) {
      const sentence = cleanBridgeError(failure, '上传失败')
      setError(sentence)
      toast.error(sentence)
    } finally {
      setUploading(false)
    }
  }
  return {
    name,
    isPair,
    picked,
    uploading,
    error,
    missing: missingOf(name, isPair, picked),
    save,
    setName,
    setIsPair(next: boolean) {
      if (next === isPair) return
      setIsPair(next)
      // Files go with the mode they were picked for, but the name is kept, since it applies to
      // either.
      setPicked({})
      setError('')
    },
    pick(more: Picked) {
      setPicked(now => ({ ...now, ...more }))
      setError('')
    },
  }
}

/** What is still to be done before the avatar can be saved. */
function missingOf(name: string, isPair: boolean, { front, side }: Picked): string | undefined {
  // Trimmed as in `save`, so a name of blanks counts as missing and never reaches the upload.
  if (!name.trim()) return '请先填写形象名称'
  if (!front) return '请选择视频素材'
  // The side video is asked for only with two cameras and only once the front one is there.
  return isPair && !side ? '请选择侧脸视频' : undefined
}

/** Uploads a person filmed with one camera, or with two at once. */
export function VideoAvatarForm(props: ReturnType<typeof useVideoAvatarUpload>) {
  const { name, isPair, picked, uploading, error, missing, save, setName, setIsPair, pick } = props
  // Shared by both pickers, so they follow the same mode and lock together during an upload.
  const picker = { paired: isPair, disabled: uploading }
  return (
    <form
      onSubmit={event => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        if (!missing) void save()
      }}
    >
      <DialogBody className="guided-form">
        <div className="avatar-form">
          <Field
            label={
              <>
                形象名称
                <span className="trouble" aria-hidden="true">
                  *
                </span>
              </>
            }
          >
            <Input
              required
              maxLength={160}
              placeholder="请输入名称"
              value={name}
              disabled={uploading}
              onChange={event => setName(event.target.value)}
            />
          </Field>
          <SegmentedButtons
            label="拍摄方式"
            value={cameras[isPair ? 1 : 0]}
            items={cameras}
            disabled={uploading}
            onChange={camera => setIsPair(camera === '双镜头')}
          />
          <div className="video-pickers">
            <AvatarVideoPicker
              {...picker}
              label={isPair ? '正脸视频' : '视频素材'}
              file={picked.front}
              onSelect={front => pick({ front })}
            />
            {isPair && (
              <AvatarVideoPicker {...picker} label="侧脸视频" file={picked.side} onSelect={side => pick({ side })} />
            )}
          </div>
        </div>
        <RecordingGuideCard kind="avatar" paired={isPair} />
      </DialogBody>
      {error && <Failure title="形象还未保存" cause={error} />}
      <DialogFooter>
        <ConsentNote to="film" status={uploading ? '正在上传，请稍候…' : (missing ?? '点击保存数字人开始上传')} />
        <Button type="submit" busy={uploading} disabled={missing !== undefined}>
          {uploading ? '正在上传…' : '保存数字人'}
        </Button>
      </DialogFooter>
    </form>
  )
}
