import { bytesOf } from '#ui/kit/file-bytes.ts'
import { photoMaxBytes } from './photo-limits.ts'
import { readWebpOrientation, unreadableWebp } from './webp-orientation.ts'

const types = ['image/jpeg', 'image/png', 'image/webp']
const SMALLEST = 64
const LARGEST = 4096

type Turn = [a: number, b: number, c: number, d: number, e: number, f: number]

/** How a picture of this size is drawn upright, by its orientation. */
const turns = (w: number, h: number): readonly Turn[] => [
  [1, 0, 0, 1, 0, 0],
  [-1, 0, 0, 1, w, 0],
  [-1, 0, 0, -1, w, h],
  [1, 0, 0, -1, 0, h],
  [0, 1, 1, 0, 0, 0],
  [0, 1, -1, 0, h, 0],
  [0, -1, -1, 0, h, w],
  [0, -1, 1, 0, 0, w],
]

/** A photo that can become a digital human: JPEG and PNG as they are, WebP upright and as PNG. */
export async function normalizeAvatarPhoto(file: File): Promise<File> {
  if (!types.includes(file.type)) throw new Error('请选择JPG、PNG或WEBP照片')
  if (file.size === 0 || file.size > photoMaxBytes) throw new Error('照片须为10MB以内的非空图片')
  if (file.type !== 'image/webp') return file

  const { orientation, decoded } = readWebpOrientation(await bytesOf(file))
  const picture = await createImageBitmap(decoded).catch(cause => {
    throw new Error(unreadableWebp, { cause })
  })
  let png: Blob | null
  try {
    png = await drawUpright(picture, orientation)
  } finally {
    picture.close()
  }
  if (!png) throw new Error('照片转换失败，请重试')
  if (png.size > photoMaxBytes) throw new Error('照片转换后超过10MB，请缩小图片后上传')
  const name = `${file.name.replace(/\.[^.]*$/, '')}.png`
  return new File([png], name, { type: 'image/png', lastModified: file.lastModified })
}

async function drawUpright(picture: ImageBitmap, orientation: number): Promise<Blob | null> {
  const { width, height } = picture
  if (Math.min(width, height) < SMALLEST || Math.max(width, height) > LARGEST)
    throw new Error('照片尺寸不适合上传，请使用清晰的正面照片')
  const lies = orientation >= 5
  const canvas = document.createElement('canvas')
  canvas.width = lies ? height : width
  canvas.height = lies ? width : height
  const surface = canvas.getContext('2d')
  const turn = turns(width, height)[orientation - 1]
  if (!surface || !turn) return null
  surface.setTransform(...turn)
  surface.drawImage(picture, 0, 0)
  return new Promise(resolve => canvas.toBlob(resolve, 'image/png'))
}
