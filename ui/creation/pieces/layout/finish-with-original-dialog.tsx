import { ConfirmDialog } from '#ui/kit/parts/index.ts'

type Props = {
  open: boolean
  onOpenChange(open: boolean): void
  /** The project stays on this machine and can be edited again. */
  preserveProject?: boolean
  busy: boolean
  onConfirm(): void
}

/** Asks before a project ends with the video as it is, without packaging and cover. */
export const FinishWithOriginalDialog = ({ open, onOpenChange, preserveProject = false, busy, onConfirm }: Props) => (
  <ConfirmDialog
    open={open}
    title="以原视频完成项目？"
    text={
      preserveProject
        ? '将跳过特效包装、封面设计和发布。原视频和工程都会保留在“我的作品”，之后仍可重新编辑；配音和预览会保存在本机。'
        : '将跳过特效包装、封面设计和发布。原视频会显示在“我的作品”，当前设备的工程草稿将清空。请在有效期内下载。'
    }
    confirmLabel="确认完成"
    cancelLabel="再想想"
    busy={busy}
    onConfirm={onConfirm}
    onCancel={() => onOpenChange(false)}
  />
)
