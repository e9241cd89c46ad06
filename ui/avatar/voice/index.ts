/** The voice step, and what other screens use of it. */
export { RecordingGuideCard } from './guides/recording-guide-card.tsx'
export { recordingGuide, recordingGuides } from './guides/recording-guides.ts'
