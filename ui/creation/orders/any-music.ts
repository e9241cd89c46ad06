import { isInCloud, type MediaAsset } from '#common/creation/media.ts'

/** Background music for a video whose user leaves the choice to the program. */
export async function anyMusic(
  assets: readonly MediaAsset[],
  localizeMedia: <Value>(value: Value) => Promise<Value>,
  random = Math.random,
): Promise<{ bgmId: string; bgmTrack: string }> {
  const music = assets.filter(asset => asset.kind === 'music' && isInCloud(asset))
  // The cloud has no kind for a recording that was picked as a video's own sound. Only such ones have a local id.
  const localIds = await localizeMedia(music.map(({ id }) => id))
  const tracks = music.filter(({ id }, index) => id === localIds[index])
  const track = tracks[Math.floor(random() * tracks.length)]
  if (!track) throw new Error('暂无可用背景音乐，请先上传或选择曲目')
  return { bgmId: track.id, bgmTrack: track.name }
}
