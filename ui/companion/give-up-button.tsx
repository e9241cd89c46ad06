import { useState } from 'react'
import { GIVE_UP, giveUpQuestion } from '#ui/creation/cloud/give-up.ts'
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
        {GIVE_UP}
      </Button>
      <ConfirmDialog
        open={isAsking}
        {...giveUpQuestion(text)}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          onGiveUp()
        }}
      />
    </>
  )
}
