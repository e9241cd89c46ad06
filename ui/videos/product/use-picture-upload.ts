/*
 * Uploads picked files in order and puts the results into the form, or hands a person's photo to
 * `onPerson`. Results are collected first and applied in one update at the end, onto the form as
 * it is by then.
 */
import { useEffect, useRef, useState } from 'react'
import type { CreationMode } from '#common/creation/modes.ts'
import type { Material } from '#ui/creation/model/form/form.ts'
import { subjectRole } from '#ui/creation/model/form/models.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { toMaterial } from './rules.ts'

/** Takes pictures in, one after the other, as long as the page is there. `onPerson` gets the photo of a person. */
export function usePictureUpload(editor: CreationGeneration, mode: CreationMode, onPerson: (photo: Material) => void) {
  const [uploading, setUploading] = useState(false)
  const isOpen = useRef(false)
  useEffect(() => {
    // Set here and not just as the initial value, because React's strict mode runs the cleanup and
    // then the effect again on the same ref.
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function upload(files: readonly File[], role = subjectRole(mode)) {
    if (uploading || files.length === 0) return
    const taken: Material[] = []
    setUploading(true)
    try {
      for (const file of files) {
        const asset = await editor.upload(role === 'person' ? 'photo' : 'reference_image', file)
        // After unmounting, the remaining files aren't uploaded and those already taken don't
        // reach the form.
        if (!isOpen.current) return
        taken.push(toMaterial(asset, role))
      }
    } catch (error) {
      if (!isOpen.current) return
      toastFailure(error)
    }
    // A failure ends the loop but keeps what came before: if the second of three files fails, the
    // first is still added.
    setUploading(false)
    const [first] = taken
    if (!first) return
    if (role === 'person') onPerson(first)
    else editor.update({ refs: [...editor.readForm().refs, ...taken] })
  }
  return { uploading, upload }
}
