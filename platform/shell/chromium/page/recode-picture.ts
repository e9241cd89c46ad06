type Options = { fit?: number; width?: number; height?: number; type: 'png' | 'jpeg'; quality?: number }

/** Resizes and encodes the picture at `source` and posts the result back there. Null: it can't be decoded. */
export default async function recodePicture(source: string, options: Options) {
  const { fit = Number.POSITIVE_INFINITY, type, quality } = options
  const file = await (await fetch(source)).blob()
  const picture = await createImageBitmap(file).catch(() => null)
  if (!picture) return null

  const scale = Math.min(1, fit / Math.max(picture.width, picture.height))
  const across = options.width ?? (options.height ? (picture.width * options.height) / picture.height : null)
  const down = options.height ?? (options.width ? (picture.height * options.width) / picture.width : null)
  const width = Math.max(1, Math.round(across ?? picture.width * scale))
  const height = Math.max(1, Math.round(down ?? picture.height * scale))

  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas for the picture')
  if (type === 'jpeg') {
    // JPEG has no transparency: without a white background it would turn black.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, width, height)
  }
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, width, height)
  picture.close()
  // `toBlob` waits for an idle period, which takes a second in a hidden page.
  const encoded = await fetch(canvas.toDataURL(`image/${type}`, quality))
  await fetch(source, { method: 'POST', body: await encoded.blob() })
  return { width, height }
}
