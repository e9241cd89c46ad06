import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const CustomerCenter = () => <ComingScreen title="顾客" text="顾客资料与筛选" />
