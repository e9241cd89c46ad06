/** Ends a player that goes away: until then it holds its file and goes on loading. */
export function releaseVideoElement(video: HTMLVideoElement): void {
  video.pause()
  video.removeAttribute('src')
  video.load()
}

/** The same where a `ref` ends. React also lets go of elements that stay, to take them up again at once. */
export const releaseWhenGone = (video: HTMLVideoElement) =>
  queueMicrotask(() => video.isConnected || releaseVideoElement(video))
