import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const ConversationInbox = () => <ComingScreen title="对话" text="所有平台的顾客对话" />
