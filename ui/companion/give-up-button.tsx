import { useState } from 'react'
import { Button, ConfirmDialog } from '#ui/kit/parts/index.ts'

type GiveUpButtonProps = {
  /** What may be lost, and what asking again costs. */
  text: string
  onGiveUp(): void
}

/** The way out of a request that can't be brought to an end; it asks first. */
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
