import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CommercePage = (_: { scene: 'product' | 'store' }) => (
  <ComingScreen title="商品视频" text="从商品图片生成口播或展示视频" />
)
