import { Button } from '#ui/kit/parts/index.ts'

/** Nobody knows whether the change was stored: the user looks first. */
export const CheckNotice = ({ text, busy, onCheck }: { text: string; busy: boolean; onCheck(): void }) => (
  <div className="customer-check" role="alert">
    <p>{text}</p>
    <Button variant="outline" size="sm" busy={busy} onClick={onCheck}>
      查询当前顾客资料
    </Button>
  </div>
)
