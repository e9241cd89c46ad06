/** Everything drawn: ink lines, one sand-coloured shadow, one thing in the accent. */
export { personaCodes } from './codes/index.ts'
export { Drawing, type DrawingName, drawingNames } from './drawing.tsx'
export { type IndustryName, industryNames, industryScene, type SceneProps } from './industries/index.tsx'
export { ModeDrawing, type ModeDrawingName, modeDrawingNames } from './modes.tsx'
export { type Persona, PersonaPortrait, type PersonaPortraitProps, personas, StaffPortrait } from './portraits.tsx'
