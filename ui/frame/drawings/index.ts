/** Everything drawn: ink lines, one sand-coloured shadow, one thing in the accent. */
export { Drawing, type DrawingName, drawingNames } from './drawing.tsx'
export { type IndustryName, industryNames, industryScene } from './industries/index.tsx'
export { type Persona, PersonaPortrait, type PersonaPortraitProps, personas } from './portraits.tsx'
