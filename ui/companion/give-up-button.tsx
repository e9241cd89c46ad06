import { useState } from 'react'
import { Button, ConfirmDialog } from '#ui/kit/parts/index.ts'

type GiveUpButtonProps = {
  /** The consequences: what may be lost, and that a new request is charged again. */
  text: string
  onGiveUp(): void
}

/** Abandons a pending request, after a confirmation. */
export function GiveUpButton({ text, onGiveUp }: GiveUpButtonProps) {
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <Button variant="ghost" onClick={() => setAsking(true)}>
        放弃原请求
      </Button>
      <ConfirmDialog
        open={isAsking}
        title="放弃原请求？"
        text={text}
        confirmLabel="放弃原请求"
        cancelLabel="保留"
        destructive
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          onGiveUp()
        }}
      />
    </>
  )
}
