/** The `max` of every field for a date, by its type: without one, the browser waits for a year of six digits. */
export const latestDates = { date: '9999-12-31', 'datetime-local': '9999-12-31T23:59' } as const
