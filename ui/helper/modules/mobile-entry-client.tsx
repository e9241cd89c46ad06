/** Its subsystem is to come; the module holds its place in the page. */
export const install = () => {}
