import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { DirectorProgress, type DirectorProgressProps } from './director-progress.tsx'

type PlanningDialogProps = DirectorProgressProps & {
  open: boolean
  /** Why the progress can't be read just now. */
  message?: string
  onBack(): void
}

/** Over the page while the script is being planned. Leaving it ends nothing. */
export const PlanningDialog = ({ open, message, onBack, ...progress }: PlanningDialogProps) => (
  <Dialog open={open} onOpenChange={stays => !stays && onBack()}>
    <DialogContent className="planning-dialog">
      <DialogTitle className="only-spoken">
        {progress.store ? '探店引流脚本精心编排中' : '商品视频脚本精心编排中'}
      </DialogTitle>
      <DialogDescription className="only-spoken">
        正在理解素材、编排镜头与台词。完成后会自动显示脚本，也可返回素材页稍后查看原策划进度。
      </DialogDescription>
      <DirectorProgress {...progress} />
      {message && (
        <p className="small trouble" role="status">
          {message}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" onClick={onBack}>
          返回素材页，稍后查看
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
