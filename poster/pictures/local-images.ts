import { Failure } from '#common/failure.ts'
import { pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { limits } from '../state/scenes.ts'

/** Reads a file as a data URL. */
export const dataUrlOf = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })

export type LocalImage = { name: string; dataUrl: string }

const types = Object.values(pictureMediaTypes)

/** Failure code for an unsupported or damaged picture; the message says which files are supported. */
export const REFUSED_IMAGE = 'IMAGE_REFUSED'
const refusal = () => new Failure('请选择10MB以内的PNG、JPG或WebP图片。', { code: REFUSED_IMAGE })

const unread = (cause: unknown) => Promise.reject(new Failure('图片读取失败', { cause }))

/** Reads a picked file. Checks type, size and signature, and that the browser can decode it. */
async function readLocalImage(file: File): Promise<LocalImage> {
  if (!types.includes(file.type) || file.size === 0 || file.size > limits.localPictureBytes) throw refusal()
  const start = await file.slice(0, 16).arrayBuffer().catch(unread)
  const type = pictureType(new Uint8Array(start))
  if (!type) throw refusal()
  const picture = file.slice(0, file.size, pictureMediaTypes[type])
  const shown = await createImageBitmap(picture).catch(() => Promise.reject(refusal()))
  shown.close()
  return { name: file.name, dataUrl: await dataUrlOf(picture).catch(unread) }
}

const pickFile = () =>
  new Promise<File | undefined>(resolve => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = types.join()
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.click()
  })

/** Opens the file dialog; resolves to the picked picture, or to an empty list. */
export async function chooseLocalImages(): Promise<LocalImage[]> {
  const file = await pickFile()
  return file ? [await readLocalImage(file)] : []
}
