import { loadPicture, newSheet, type Pen } from '#platform/cloud/studio/painter.ts'

/** One of the traced rooms and people, 480 by 640. */
export async function preset(name: string): Promise<Pen> {
  const pen = await newSheet(480, 640)
  pen.drawImage(await loadPicture(`common/assets/photo-edit/${name}.webp`), 0, 0)
  return pen
}

/**
 * A person without the wall, found by flood fill from the picture's edges. It needs people who differ clearly from
 * their wall: check the result.
 */
export async function cutOut(name: string): Promise<Pen> {
  const pen = await preset(name)
  const { width, height } = pen.canvas
  const image = pen.getImageData(0, 0, width, height)
  const part = (at: number, channel: number) => image.data[at * 4 + channel] ?? 0
  const step = (a: number, b: number) => Math.hypot(...[0, 1, 2].map(channel => part(a, channel) - part(b, channel)))
  // The disc on the wall differs from it in lightness far more than in hue.
  const turn = (a: number, b: number) =>
    Math.hypot(...[0, 2].map(c => part(a, c) - part(a, 1) - part(b, c) + part(b, 1)))
  const around = (at: number) =>
    [at - width, at + width, at % width > 0 ? at - 1 : -1, (at + 1) % width > 0 ? at + 1 : -1].filter(
      next => next >= 0 && next < width * height,
    )
  const wall = new Set([0, width - 1, 300 * width + 40, 300 * width + 400])
  for (const at of wall) for (const next of around(at)) if (step(at, next) < 7 && turn(at, next) < 4) wall.add(next)
  for (const at of wall) image.data[at * 4 + 3] = 0
  pen.putImageData(image, 0, 0)

  // Blurring and thresholding the mask removes specks and the wall's seam.
  const soft = await newSheet(width, height)
  soft.filter = 'blur(3px)'
  soft.drawImage(pen.canvas, 0, 0)
  const { data } = soft.getImageData(0, 0, width, height)
  for (let at = 3; at < data.length; at += 4) image.data[at] = ((data[at] ?? 0) - 165) * 7
  pen.putImageData(image, 0, 0)
  return pen
}

/** A picture as a newspaper prints it: dots of ink on a slanted screen, twice as large as the picture. */
export async function halftone({ canvas }: Pen, pitch: number, paper: string): Promise<Pen> {
  const { width, height } = canvas
  const { data } = canvas.getContext('2d').getImageData(0, 0, width, height)
  const pen = await newSheet(width * 2, height * 2)
  pen.scale(2, 2)
  pen.drawImage(canvas, 0, 0)
  pen.globalCompositeOperation = 'source-atop'
  pen.fillStyle = paper
  pen.fillRect(0, 0, width, height)
  pen.fillStyle = '#191714'
  for (let y = 0, row = 0; y < height; y += pitch / 2, row++)
    for (let x = ((row % 2) * pitch) / 2; x < width; x += pitch) {
      const at = (Math.floor(y) * width + Math.floor(x)) * 4
      const [red = 0, green = 0, blue = 0] = data.subarray(at, at + 3)
      const ink = Math.max(0, 1.12 - (0.3 * red + 0.55 * green + 0.15 * blue) / 215)
      pen.beginPath()
      pen.arc(x, y, Math.sqrt(ink) * pitch * 0.44, 0, 2 * Math.PI)
      pen.fill()
    }
  return pen
}
