/** A staff member by the first character of its name. Beside the whole name it says nothing new. */
export const StaffInitial = ({ name, titled }: { name: string; titled?: boolean }) => (
  <span className="avatar staff-initial" {...(titled ? { role: 'img', title: name } : { 'aria-hidden': true })}>
    {[...name][0]}
  </span>
)
