/** The first character of an official account's name. */
export const AccountBadge = ({ name }: { name: string | undefined }) => (
  <span className="avatar" aria-hidden="true">
    {[...(name || '文')][0]}
  </span>
)
