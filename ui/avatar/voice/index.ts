/** What other screens use of the voice step. */
export { VoiceCreationDialog } from './creation/voice-creation-dialog.tsx'
export { RecordingGuideCard } from './guides/recording-guide-card.tsx'
export { recordingGuide, recordingGuides } from './guides/recording-guides.ts'
export { SpeechProfilePicker } from './speech-profile-picker.tsx'
