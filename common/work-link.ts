import { outsideHosts } from './product.ts'

const videoPage = /^\/video\/\d{10,24}\/?$/

const workPaths = new Map<string, RegExp>([
  [outsideHosts.douyinShort, /^\/[\w-]{4,80}\/?$/],
  [outsideHosts.douyinWeb, videoPage],
  [`www.${outsideHosts.douyinWeb}`, videoPage],
  [outsideHosts.wechatChannels, /^\/sph\/[\w-]{5,120}\/?$/],
])

/** The URL if it is the share link of one published video, else undefined. */
export function workLinkOf(text: string): URL | undefined {
  if (!URL.canParse(text)) return undefined
  const url = new URL(text)
  if (url.protocol !== 'https:' || url.username || url.password || url.port) return undefined
  return workPaths.get(url.hostname)?.test(url.pathname) ? url : undefined
}
