/*
 * Turns downloaded pictures into JPEG data URLs of the size that articles use, and picks the ratio
 * to order beforehand. Both kinds of picture go through one recoding helper; covers must first
 * pass a check of their shape.
 */
import { Failure } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { decodeMedia } from '../../program/policy.ts'
import { sizeOf } from '../outside/images.ts'

/**
 * 1200 / 511 is about 2.348, so the forced size hardly changes a cover that passed the check.
 */
const COVER = { width: 1200, height: 511 }
const COVER_SHAPE = 2.35
const TOLERANCE = 0.02
const PICTURE_WIDTH = 960
const QUALITY = 0.88

export type Codec = Pick<DesktopShell, 'recode'>
export type Rendition = { src: string; width: number; height: number }

async function jpegOf(
  { recode }: Codec,
  dataUrl: unknown,
  size: { width: number; height?: number },
  unreadable: string,
): Promise<Rendition> {
  // A missing height is left to the codec; with both sides given, the result has just that size.
  const picture = await recode(decodeMedia(dataUrl), { ...size, type: 'jpeg', quality: QUALITY })
  if (!picture) throw new Failure(unreadable)
  const { bytes, width, height } = picture
  return { src: `data:image/jpeg;base64,${Buffer.from(bytes).toString('base64')}`, width, height }
}

export const normalizePicture = (codec: Codec, dataUrl: unknown) =>
  jpegOf(codec, dataUrl, { width: PICTURE_WIDTH }, '图片读取失败')

/** Scales a cover to its final size. Another aspect ratio is refused, because the codec would distort it. */
export async function normalizeCover(codec: Codec, dataUrl: unknown): Promise<Rendition> {
  const size = await sizeOf(decodeMedia(dataUrl))
  if (!size) throw new Failure('封面图片读取失败')
  // Negated so that NaN, as from 0 / 0, is refused as well.
  if (!(Math.abs(size.width / size.height - COVER_SHAPE) <= TOLERANCE))
    throw new Failure('封面比例不符合要求，请重新生成')
  return jpegOf(codec, dataUrl, COVER, '封面图片读取失败')
}

/** Width divided by height; null for an invalid text. */
function ratioOf(text: unknown): number | null {
  const [, width, height] = /^(\d+(?:\.\d+)?):(\d+(?:\.\d+)?)$/.exec(String(text)) ?? []
  // Without a match both sides are undefined and give NaN. "0:1" gives 0 and "1:0" Infinity; all
  // three end as null.
  const ratio = Number(width) / Number(height)
  return ratio > 0 && Number.isFinite(ratio) ? ratio : null
}

/** The supported aspect ratio closest to the requested one. */
export function closestRatio(requested: string, supported: unknown): string {
  const offered = (Array.isArray(supported) ? supported : []).filter(
    (text): text is string => typeof text === 'string' && ratioOf(text) !== null,
  )
  const [first] = offered
  if (first === undefined) throw new Failure('图片服务暂无可用画幅，请稍后重试')
  const wanted = ratioOf(requested)
  if (offered.includes(requested)) return requested
  if (wanted === null) return first
  // Logarithms measure proportion, so twice as wide is as far away as half as wide. On a tie the
  // earlier offer stays.
  const distance = (text: string) => Math.abs(Math.log((ratioOf(text) ?? 0) / wanted))
  return offered.reduce((closest, text) => (distance(text) < distance(closest) ? text : closest), first)
}
