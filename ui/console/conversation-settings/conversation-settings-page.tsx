import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const ConversationSettingsPage = (_: { section: 'conversation_rules' | 'clue_identify' }) => (
  <ComingScreen title="对话设置" text="响应时限与线索识别" />
)
