import { MAX_MODEL_PICTURE_BYTES } from '#common/pictures.ts'

const longestSide = 2000

/** A phone's photo is too large for a model to look at: it gets a smaller one. What can't be drawn here stays as it is. */
export async function seenPicture(file: File): Promise<File> {
  if (file.size <= MAX_MODEL_PICTURE_BYTES || !/^image\/(jpeg|png|webp)$/.test(file.type)) return file
  const picture = await createImageBitmap(file).catch(() => null)
  if (!picture) return file
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  const surface = canvas.getContext('2d')
  if (surface) {
    surface.fillStyle = 'white'
    surface.fillRect(0, 0, canvas.width, canvas.height)
    surface.drawImage(picture, 0, 0, canvas.width, canvas.height)
  }
  picture.close()
  const smaller = surface && (await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.88)))
  if (!smaller) return file
  return new File([smaller], `${file.name.replace(/\.[^.]*$/, '')}.jpg`, { type: 'image/jpeg' })
}
