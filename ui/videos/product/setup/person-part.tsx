/*
 * Lets the user put a person in the video: a platform preset, a photo from their own library, a
 * new upload or a description in words. The parent's search decides which dialog is open, and the
 * choice is written with update as a change built from readForm(). Presets and uploads first need
 * a free reference place, while a description needs none.
 */
import { useRef, useState } from 'react'
import { pictureTrouble } from '#ui/creation/pieces/pictures/picture-rules.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  CommerceAvatarField,
  PlatformPortraitDialog,
  PortraitLibraryDialog,
  type PortraitPhoto,
  usePresetLook,
} from '../../persons/index.ts'
import { choosePerson, choosePhoto, choosePreset, personOf, remainingReferenceSlots, removePerson } from '../rules.ts'
import { pictureKinds } from './subject-pictures.tsx'

/** Where somebody is being looked for: among the platform's people, or among one's own, with a photo to be authorised. */
export type PersonSearch = { among: 'platform' | 'own'; photo?: PortraitPhoto } | null

type PersonPartProps = {
  editor: CreationGeneration
  disabled: boolean
  search: PersonSearch
  /**
   * Called with null to close whichever dialog is open.
   */
  onSearch(search: PersonSearch): void
  onFiles(files: File[]): void
  onPreview(photo: PortraitPhoto): void
}

/** Who appears in the video. */
export function PersonPart({ editor, disabled, search, onSearch, onFiles, onPreview }: PersonPartProps) {
  const { form, model, readForm, update } = editor
  const input = useRef<HTMLInputElement>(null)
  // Keeps the photo to be authorised after search has become null, so the library dialog still has
  // it while closing.
  const [photo, setPhoto] = useState(search?.photo)
  // Adjusts the state during render, and only when the photo differs, which is what stops the
  // repeated renders.
  if (search && search.photo !== photo) setPhoto(search.photo)
  const person = personOf(form)
  // Counts the subject pictures alone, because the new person replaces the old one: 8 pictures
  // under a limit of 9 leave 1, with or without a photo.
  const slots = () => remainingReferenceSlots(readForm(), model?.capabilities.imageLimit, true)
  const pick = () => input.current?.click()
  const close = () => onSearch(null)

  function takePreset({ id }: { id: string }) {
    // Refused before anything changes, so the person chosen earlier stays in the form.
    if (slots() === 0) toast.error('请先移除一张图片，为人物形象留出参考图位置')
    else update(choosePreset(readForm(), id))
  }
  function take(files: File[]) {
    // The same check serves the upload button of the part and that of the library dialog, as both
    // open the one hidden input.
    const trouble = pictureTrouble(files, { ...pictureKinds, slots: slots() })
    if (trouble) toast.error(trouble)
    else onFiles(files)
  }

  return (
    <section className="form-part">
      <header>
        <h2>
          <span className="number">03</span>
          数字人形象
        </h2>
        <span className="small quiet">（可选）</span>
      </header>
      <CommerceAvatarField
        value={form.commerce}
        person={person}
        preset={usePresetLook(form.commerce.presetId)}
        disabled={disabled}
        onPlatform={() => onSearch({ among: 'platform' })}
        onLibrary={() => onSearch({ among: 'own' })}
        onUpload={pick}
        onCustom={description => update(choosePerson(readForm(), description))}
        onRemove={() => update(removePerson(readForm()))}
        onAuthorize={() => onSearch({ among: 'own', photo: person })}
        onPreview={onPreview}
      />
      <input
        ref={input}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-label="选择人物照片"
        accept={pictureKinds.accept}
        disabled={disabled}
        onChange={event => {
          // Copied before the reset below, which empties the input's list; files may also be null,
          // which becomes an empty array.
          take([...(event.target.files ?? [])].slice(0, 1))
          // The same file can be picked again after it was mended.
          event.target.value = ''
        }}
      />
      <PlatformPortraitDialog
        open={search?.among === 'platform'}
        onOpenChange={open => !open && close()}
        selectedId={form.commerce.presetId}
        onSelect={takePreset}
      />
      <PortraitLibraryDialog
        open={search?.among === 'own'}
        onOpenChange={open => !open && close()}
        photo={photo}
        onSelect={chosen => update(choosePhoto(readForm(), chosen))}
        onPreset={takePreset}
        onUpload={pick}
      />
    </section>
  )
}
