/** Everything drawn: ink lines, one sand-coloured shadow, one thing in the accent. */
export { Drawing, type DrawingName } from './drawing.tsx'
export { type IndustryName, industryScene } from './industries/index.tsx'
export { type Persona, PersonaPortrait, type PersonaPortraitProps } from './portraits.tsx'
