import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const PosterWorkspaceHost = () => <ComingScreen title="海报获客" text="上传参考图和替换素材，生成你的海报" />
