/** The part of the content calendar that other subjects use. */
export { AddToCalendarButton } from './topics/add-to-calendar-button.tsx'
