/** The place of the button that starts a new project; without a project store there is nothing to start. */
export const NewProjectBar = () => null
