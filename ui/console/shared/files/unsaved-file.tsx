/**
 * Why a form can't be saved: a chosen file isn't uploaded. Where the form can't be left, either, it is also the `locked`
 * of its `useGuardedEditor`.
 */
export const unsavedFile = { picture: '图片还没有保存', media: '素材还没有保存' } as const

/** The reason beside the form's disabled buttons. */
export const UnsavedFile = ({ kind = 'picture' }: { kind?: keyof typeof unsavedFile }) => (
  <p className="note small quiet" role="status">
    {unsavedFile[kind]}
  </p>
)
