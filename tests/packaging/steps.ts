export { hurriedJourney, patient } from '../support/journey.ts'
export * from './moves.ts'
