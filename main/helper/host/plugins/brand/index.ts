export const apply = () => {}
