import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const AgentWorkspaceView = ({ mode }: { mode: 'helper' | 'mentor' }) =>
  mode === 'helper' ? (
    <ComingScreen title="生意帮手" text="说出你想办的事，和生意帮手一起完成" />
  ) : (
    <ComingScreen title="Kessa老师" text="向 IP 导师请教定位、选题和表达" />
  )
