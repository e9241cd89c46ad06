import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export const LiveEditorSwitch = () => <ComingScreen title="实拍剪辑" text="上传实拍视频，添加包装、封面和发布素材" />
