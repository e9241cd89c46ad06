import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CreationResultPage = () => <ComingScreen title="生成预览" text="查看生成的视频，选出满意的一版" />
