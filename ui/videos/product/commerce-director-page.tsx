import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CommerceDirectorPage = () => <ComingScreen title="AI导演脚本" text="逐个镜头确认画面和台词" />
