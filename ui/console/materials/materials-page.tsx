import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const MaterialsPage = (_: { kind: 'tag' | 'quick_reply' | 'field' }) => (
  <ComingScreen title="公共素材" text="标签、快捷回复与名片" />
)
