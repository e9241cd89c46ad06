import type { useCloudAssets } from '../../media/queries.ts'

/** Says where voices come from, once the list has loaded and is empty. */
export const NoVoices = ({ assets, error, loading }: ReturnType<typeof useCloudAssets>) =>
  !loading &&
  !error &&
  assets.length === 0 && <p className="small quiet">还没有声音，请先到“数字人视频”的“配音合成”添加。</p>
