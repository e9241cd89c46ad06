import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const ReplicaPage = () => <ComingScreen title="爆款复刻" text="动作迁移、全能复刻，保留节奏，换上你的内容" />
