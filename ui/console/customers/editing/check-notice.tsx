import { Button } from '#ui/kit/parts/index.ts'

/** The outcome of a change is unknown: the user reads the customer again before changing anything else. */
export const CheckNotice = ({ text, busy, onCheck }: { text: string; busy: boolean; onCheck(): void }) => (
  <div className="customer-check" role="alert">
    <p>{text}</p>
    <Button variant="outline" size="sm" busy={busy} onClick={onCheck}>
      查询当前顾客资料
    </Button>
  </div>
)

type UnsavedNoticeProps = { what: string; busy: boolean; onSave(): void; onDrop(): void }

/** Offers to retry a failed change when the user returns to the customer. */
export const UnsavedNotice = ({ what, busy, onSave, onDrop }: UnsavedNoticeProps) => (
  <div className="customer-check" role="alert">
    <p>没有保存：{what}</p>
    <div className="beside">
      <Button variant="outline" size="sm" busy={busy} onClick={onSave}>
        重新保存
      </Button>
      <Button variant="ghost" size="sm" disabled={busy} onClick={onDrop}>
        放弃
      </Button>
    </div>
  </div>
)
