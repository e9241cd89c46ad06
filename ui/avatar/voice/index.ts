/** What other screens use of the voice step. */

export { RecordingGuideCard } from '#ui/creation/pieces/guides/recording-guide-card.tsx'
export { recordingGuide, recordingGuides } from '#ui/creation/pieces/guides/recording-guides.ts'
export { VoiceCreationDialog } from './creation/voice-creation-dialog.tsx'
export { SpeechProfilePicker } from './speech-profile-picker.tsx'
