/** What other subjects use of the content calendar. */
export { AddToCalendarButton } from './topics/add-to-calendar-button.tsx'
