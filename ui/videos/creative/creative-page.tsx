import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CreativePage = () => <ComingScreen title="创意视频" text="写下想法，生成你的创意视频" />
