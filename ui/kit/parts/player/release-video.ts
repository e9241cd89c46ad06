/** Ends a player that goes away: until then it holds its file and goes on loading. */
export function releaseVideoElement(video: HTMLVideoElement): void {
  video.pause()
  video.removeAttribute('src')
  video.load()
}
