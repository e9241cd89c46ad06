/*
 * Shows the settings dialog, whose one action besides closing leads to the user's context page.
 */
import { useRouter } from '@tanstack/react-router'
import {
  Button,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#ui/kit/parts/index.ts'

/**
 * The dialog is open for as long as it is mounted: every request to close goes to `onClose`, and
 * the caller has to unmount it. While the shell is busy the way to the context page is disabled,
 * but closing still works.
 */
export function SettingsDialog({ onClose, shellBusy }: { onClose(): void; shellBusy: boolean }) {
  const router = useRouter()
  function openContext() {
    onClose()
    void router.navigate({ to: '/my-context', search: {} })
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>设置</DialogTitle>
        </DialogHeader>
        <section className="beside">
          <div>
            <h3>我的资料</h3>
            <DialogDescription>统一管理行业、IP 资料与我的记忆。</DialogDescription>
          </div>
          <Button variant="outline" size="sm" className="push" disabled={shellBusy} onClick={openContext}>
            打开我的资料
          </Button>
        </section>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">关闭</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
