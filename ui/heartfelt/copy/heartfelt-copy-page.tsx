import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const HeartfeltCopyPage = () => <ComingScreen title="走心视频" text="写一段走心的文案，让它成为字幕视频" />
