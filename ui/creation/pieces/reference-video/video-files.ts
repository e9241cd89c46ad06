/*
 * Holds the rules for reference video files: a check by size and extension before the upload, and
 * a trial load of a video's address in a detached element.
 */
import { releaseVideoElement } from '#ui/kit/parts/player/index.ts'

const MIB = 1024 ** 2
const PROBE_MS = 15_000

type VideoFileRules = {
  maxMB: number
  /** Extensions, separated by "/". */
  formats: string
}

/**
 * Keeps the case, so comparisons must lower it: "shop.v2.MOV" gives "MOV", and a name without a
 * dot gives "".
 */
export const extensionOf = (name: string) => (name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '')

/**
 * "MP4 / MOV" becomes ["mp4", "mov"].
 */
export const extensionsOf = (formats: string) => formats.split('/').map(each => each.trim().toLowerCase())

/** Why a file is refused as reference video, or undefined. */
export function videoFileTrouble({ name, size }: Pick<File, 'name' | 'size'>, { maxMB, formats }: VideoFileRules) {
  if (size > maxMB * MIB) return `视频不能超过 ${maxMB}MB`
  if (!extensionsOf(formats).includes(extensionOf(name).toLowerCase())) return `请选择 ${formats} 视频`
  return undefined
}

/** Resolves when the browser can load the video's metadata; fails after a timeout. */
export async function probeVideoPreview(url: string): Promise<void> {
  const video = document.createElement('video')
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    await new Promise<void>((resolve, reject) => {
      video.onloadedmetadata = () => resolve()
      video.onerror = () => reject(new Error('视频已获取，但预览无法加载，请重试'))
      timer = setTimeout(() => reject(new Error('视频已获取，但预览加载超时，请重试')), PROBE_MS)
      video.preload = 'metadata'
      video.src = url
    })
  } finally {
    // Runs after success, error and timeout alike. The error handler goes first, so that emptying
    // the element cannot call it.
    clearTimeout(timer)
    video.onerror = null
    releaseVideoElement(video)
  }
}
