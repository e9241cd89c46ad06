/** Fills the places of a theme's template in one pass: what is put in may itself look like a place. */
export const fill = (template: string, values: Record<string, string>) =>
  template.replace(/\{\{([A-Z]+)\}\}/g, (place, name: string) => values[name] ?? place)
