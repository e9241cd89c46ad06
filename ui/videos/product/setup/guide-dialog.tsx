/*
 * Shows fixed advice on photographing products, stores and people, followed by the model's warning
 * if there is one; the caller decides when it is open.
 */
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#ui/kit/parts/index.ts'

/**
 * Ends with a full stop because the warning follows it without a space.
 */
const GUIDE =
  '商品建议提供同一商品的 2–4 个角度，尽量保持光线一致，避免混用不同商品或颜色。门店图片请清晰展示门头、空间和环境。人物照片使用简洁背景、正面朝向，避免遮挡。'

/** How to take the pictures. */
export const GuideDialog = ({ open, warning, onClose }: { open: boolean; warning: string; onClose(): void }) => (
  <Dialog open={open} onOpenChange={onClose}>
    <DialogContent>
      <DialogHeader>
        <DialogTitle>照片拍摄指引</DialogTitle>
      </DialogHeader>
      <DialogDescription>
        {GUIDE}
        {warning}
      </DialogDescription>
      <DialogFooter>
        <Button onClick={onClose}>知道了</Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
