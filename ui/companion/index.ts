/** The part of the content calendar that other folders use. */
export { AddToCalendarButton } from './topics/add-to-calendar-button.tsx'
