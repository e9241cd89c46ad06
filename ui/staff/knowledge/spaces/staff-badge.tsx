/** A staff member by the first character of its name. Beside the whole name it says nothing new. */
export const StaffBadge = ({ name, titled }: { name: string; titled?: boolean }) => (
  <span className="avatar staff-badge" {...(titled ? { role: 'img', title: name } : { 'aria-hidden': true })}>
    {[...name][0]}
  </span>
)
