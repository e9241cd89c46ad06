const MOST_BYTES = 2_000_000
export const pictureTypes = ['image/png', 'image/jpeg', 'image/webp']
export const wrongKind = '请选择 PNG、JPEG 或 WebP 图片'

/** Reads a local picture as a data URL, the form in which an article holds it. */
export async function readPicture(file: File): Promise<string> {
  if (file.size > MOST_BYTES) throw new Error('请选择2MB以内的图片')
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('图片读取失败，请重新选择'))
    reader.readAsDataURL(file)
  })
}
