/*
 * Shows a webhook's signing secret in a dialog and offers to copy it. The caller owns the secret:
 * a string opens the dialog, null closes it, and `onClose` asks the caller to clear it.
 */
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'

/**
 * `onClose` is called only when the dialog wants to shut; its opening is decided by `secret`
 * alone.
 */
type SecretDialogProps = { secret: string | null; onClose(): void }

/** What pushes are signed with. It is seen only while this stands open. */
export const SecretDialog = ({ secret, onClose }: SecretDialogProps) => (
  <Dialog open={secret !== null} onOpenChange={next => !next && onClose()}>
    <DialogContent>
      <DialogTitle>Webhook 密钥</DialogTitle>
      <DialogDescription>用于校验推送签名，请妥善保管。</DialogDescription>
      <code className="secret">{secret}</code>
      <DialogFooter>
        <Button
          onClick={() =>
            void copyText(secret ?? '').then(
              () => toast.success('已复制'),
              () => toast.error('复制失败'),
            )
          }
        >
          复制
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
