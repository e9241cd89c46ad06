import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const ReportsPage = () => <ComingScreen title="数据报表" text="接待与留资的数据" />
