/** Tokens by a series' place; they begin again after the last. */
export const chartColors = ['--accent', '--chart-gold', '--chart-gray', '--chart-dark'] as const
export const homeColors = ['--accent', '--chart-gold', '--chart-earth', '--chart-pale'] as const
