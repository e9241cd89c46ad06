import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const SmartCardsPage = () => <ComingScreen title="智能卡片" text="发给顾客的卡片" />
