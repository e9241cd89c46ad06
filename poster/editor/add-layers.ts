import { constrainLayer } from '../layers/index.ts'
import { chooseLocalImages, REFUSED_IMAGE } from '../pictures/local-images.ts'
import { takeLayers } from '../results/steps.ts'
import { type ImageLayer, type Item, type Layer, plainText } from '../state/records.ts'
import { currentItem, dimensions, state } from '../state/state.ts'
import { pictureAddress, render, toast } from '../view/index.ts'
import { pushUndo } from './board.ts'

/** Adds the layer on top of the others and selects it. */
function place(item: Item, layer: Layer): void {
  pushUndo()
  constrainLayer(layer, item)
  item.attachmentDraft = [...(item.attachmentDraft ?? []), layer]
  item.selectedLayer = layer.id
  // The user may have gone on to the last step while a picture was being read.
  if (state.step === 4) takeLayers()
  render()
}

export function addText(): void {
  const item = currentItem()
  if (!item) return
  place(item, {
    id: state.layerId++,
    type: 'text',
    text: '欢迎到店，了解更多',
    x: 70,
    y: dimensions(item).height - 245,
    w: 560,
    h: 64,
    font: 'sans',
    fontSize: 40,
    bold: true,
    color: '#5b503e',
    ...plainText,
  })
  // What the user types takes the place of the example.
  const words = document.querySelector<HTMLTextAreaElement>('#layer-panel textarea')
  words?.focus()
  words?.select()
}

const widths: Readonly<Record<ImageLayer['role'], number>> = { 图片: 340, 二维码: 200, Logo: 180 }

/** The initial position: logos at the top left, QR codes at the bottom right, other pictures in the middle. */
function startOf(role: ImageLayer['role'], { w, h }: { w: number; h: number }, item: Item): { x: number; y: number } {
  const { width, height } = dimensions(item)
  if (role === 'Logo') return { x: 65, y: 65 }
  if (role === '二维码') return { x: width - w - 65, y: height - h - 65 }
  return { x: (width - w) / 2, y: (height - h) / 2 }
}

async function sizeOf(src: string): Promise<{ width: number; height: number }> {
  const picture = new Image()
  picture.src = pictureAddress(src)
  await picture.decode().catch(cause => Promise.reject(new Error('图片无法读取，请重新选择。', { cause })))
  return { width: picture.naturalWidth, height: picture.naturalHeight }
}

/** Adds a picture as a layer; `sourceAssetId` is its id in the user's library, if it comes from there. */
export async function placeImageLayer(
  item: Item | undefined,
  role: ImageLayer['role'],
  name: string,
  src: string,
  sourceAssetId?: string,
): Promise<void> {
  const { width, height } = await sizeOf(src)
  if (!item || currentItem() !== item) throw new Error('当前海报已切换，请在目标海报重新添加图片。')
  const w = widths[role]
  const size = { w, h: (w * height) / width }
  place(item, {
    id: state.layerId++,
    type: 'image',
    role,
    name,
    src,
    aspect: width / height,
    ...size,
    ...startOf(role, size, item),
    ...(sourceAssetId && { sourceAssetId }),
  })
}

const isRefusal = (error: unknown): error is Error =>
  error instanceof Error && 'code' in error && error.code === REFUSED_IMAGE

/** Lets the user add a local picture as a layer. */
export async function addImage(role: ImageLayer['role']): Promise<void> {
  const item = currentItem()
  try {
    const [image] = await chooseLocalImages()
    if (image) await placeImageLayer(item, role, image.name, image.dataUrl)
  } catch (error) {
    toast(isRefusal(error) ? error.message : '图片读取失败，请选择另一张图片。')
  }
}
