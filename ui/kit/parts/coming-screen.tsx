import { EmptyFace } from './faces.tsx'

/** In the place of a screen that isn't built yet. */
export const ComingScreen = ({ title, text }: { title: string; text: string }) => (
  <EmptyFace title={title} text={`${text}。这个页面正在制作，即将开放。`} />
)
