/*
 * Collects a name and a photo, uploads them and makes the saved photo the avatar of the workflow.
 * `usePhotoAvatarUpload` holds the input and the saving state, and `PhotoAvatarForm` takes exactly
 * what it returns as props. The input therefore lives as long as the component that calls the
 * hook, not the form. After a save the form is emptied, while a failure leaves it filled in for
 * another try.
 */
import { useEffect, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, DialogBody, DialogFooter, Field, Input } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import { useWork, useWorkflow } from '../../workspace/workflow.tsx'
import { normalizeAvatarPhoto } from '../pictures/normalize-photo.ts'
import { PicturePicker } from '../pictures/picture-picker.tsx'
import { switchAvatar } from './avatar-state.ts'
import { ConsentNote } from './consent-note.tsx'
import { savePhotoAvatar } from './photo-avatars.ts'

/** What is filled in to upload a photo avatar, which becomes the one in use. */
export function usePhotoAvatarUpload(reloadPhotos: () => unknown) {
  const { user, generation } = useSession()
  const { update } = useWorkflow()
  const { isStill: holds } = useWork()
  const [name, setName] = useState('')
  const [file, setFile] = useState<File>()
  const [saving, setSaving] = useState(false)

  async function save() {
    const wanted = name.trim()
    // Without a file, a name that isn't blank and a user nothing is sent, and a second submit
    // during a save is dropped.
    if (!file || !wanted || !user || saving) return
    // Fixed at submit, so the upload keeps the owner and generation it began with.
    const photo = { name: wanted, file, scope: { ownerId: user.id, generation } }
    const { assets, upload } = cloudApi
    setSaving(true)
    try {
      // `holds` is passed along so that the save can ask during its own steps whether this work is
      // still the present one. An empty result changes nothing in the form.
      const saved = await savePhotoAvatar(photo, { assets, normalize: normalizeAvatarPhoto, upload, holds })
      if (saved) {
        // `switchAvatar` returns its argument unchanged when the id is already in effect, so the
        // mode has to be set in that argument to take hold in both cases.
        update(state => switchAvatar({ ...state, avatarMode: 'image' }, saved.id))
        setFile(undefined)
        setName('')
        toast.success('照片形象已保存')
      }
    } catch (failure) {
      if (holds()) toast.error(cleanBridgeError(failure, '上传失败'))
    }
    // Also after a failure: a photo whose answer was lost is there all the same, and mustn't be saved under a second name.
    if (holds()) void reloadPhotos()
    // Runs on every outcome, even when the work has changed, since the fields and the button stay
    // disabled while this is true.
    setSaving(false)
  }
  return { name, setName, file, setFile, saving, save }
}

/** Uploads a clear photo of a person. */
export function PhotoAvatarForm({
  name,
  setName,
  file,
  setFile,
  saving,
  save,
}: ReturnType<typeof usePhotoAvatarUpload>) {
  const address = useFileAddress(file)
  // With no photo it asks for the photo even if the name is also blank; with a photo and the name
  // `  ` it asks for the name.
  const missing = file ? (name.trim() ? '' : '请先填写形象名称') : '请先上传照片'
  return (
    <form
      onSubmit={event => {
        event.preventDefault()
        void save()
      }}
    >
      <DialogBody className="photo-form">
        <PicturePicker
          name="上传照片"
          label={file ? '选择其他照片' : '上传清晰正面照片'}
          hint={file ? <span className="file-name">{file.name}</span> : 'JPG / PNG / WEBP · 10MB以内'}
          accept="image/png,image/jpeg,image/webp"
          wrongKind="请选择JPG、PNG或WEBP照片"
          picture={address && <img src={address} alt="待上传照片预览" draggable={false} />}
          disabled={saving}
          onFiles={([picked]) => setFile(picked)}
        />
        <div className="naming">
          <Field label="形象名称">
            <Input
              maxLength={160}
              placeholder="请输入名称"
              value={name}
              disabled={saving}
              onChange={event => setName(event.target.value)}
            />
          </Field>
          <div className="advice">
            <ModeDrawing name="avatar" />
            <p className="quiet phrases">正面平视、光线均匀、五官无遮挡，避免滤镜和多人合照。</p>
          </div>
        </div>
      </DialogBody>
      <DialogFooter>
        <ConsentNote to="photo" status={missing} />
        <Button type="submit" busy={saving} disabled={missing !== ''}>
          {saving ? '正在保存…' : '保存形象'}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** Where the page shows a picked file from. */
function useFileAddress(file: File | undefined): string | undefined {
  // Undefined until the effect has run, so a newly picked file is first rendered without a
  // preview.
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    if (!file) return
    const own = URL.createObjectURL(file)
    setAddress(own)
    return () => {
      // Object URLs keep their file in memory until they are revoked, so each one is released when
      // the file changes or the form unmounts.
      URL.revokeObjectURL(own)
      setAddress(undefined)
    }
  }, [file])
  return address
}
