import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const HeartfeltMakePage = () => <ComingScreen title="视频制作" text="为走心文案选择画面、字幕和音乐" />
