/** How prompts name reference pictures and videos: in words, as screens write them, or in a model's own syntax. */

/** Stands in a prompt where a picture was that has been removed. */
export const REMOVED_MATERIAL = '[已移除素材]'

const picture = /(@?(?:图片|图像|图)\s*|@image_|<<<image_)(\d+)((?:>>>)?)/g
const video = /(?:@视频\s*|@video_|<<<video_)(\d+)(?:>>>)?/g

const numbersOf = (text: string, pattern: RegExp, group: number) =>
  Array.from(text.matchAll(pattern), match => Number(match[group]))

/** The places of all pictures that a text names. */
export const pictureReferences = (text: string) => numbersOf(text, picture, 2)
export const videoReferences = (text: string) => numbersOf(text, video, 1)

/** The text with every picture at its new place; `placeOf` answers nothing for one that is gone. */
export const renumberPictures = (text: string, placeOf: (place: number) => number | undefined): string =>
  text.replace(picture, (_, before: string, number: string, after: string) => {
    const place = placeOf(Number(number))
    return place === undefined ? REMOVED_MATERIAL : `${before}${place}${after}`
  })

/** The text with its references as the model's adapter writes them. */
export function toAdapterSyntax(text: string, adapter: string): string {
  if (adapter === 'seedance')
    return text
      .replace(picture, (_, __, number: string) => `@图像${number}`)
      .replace(/(?:@video_|<<<video_)(\d+)(?:>>>)?/g, '@视频$1')
  if (adapter === 'kling' || adapter === 'kling_omni')
    return text
      .replace(/(?:@?(?:图片|图像|图)\s*|@image_)(\d+)/g, '<<<image_$1>>>')
      .replace(/(?:@视频\s*|@video_)(\d+)/g, '<<<video_$1>>>')
  return text
}
