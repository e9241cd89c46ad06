export { hurriedJourney, patient } from '../support/journey-shared.ts'
export * from './moves.ts'
