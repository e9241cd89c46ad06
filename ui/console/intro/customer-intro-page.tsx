import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CustomerIntroPage = () => <ComingScreen title="AI客服" text="让 AI 员工接待顾客，重要的对话由你接手" />
