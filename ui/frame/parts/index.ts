/** The primitives that every screen is made of. `ui/parts.html` shows them all. */
export * from './alert-dialogs.tsx'
export * from './buttons.tsx'
export * from './choices.tsx'
export { classes } from './classes.ts'
export * from './dialogs.tsx'
export * from './faces.tsx'
export {
  Checkbox,
  type CheckboxProps,
  Field,
  type FieldProps,
  Input,
  NativeSelect,
  Slider,
  type SliderProps,
  Textarea,
} from './fields.tsx'
export * from './menus.tsx'
export * from './pictures.tsx'
export * from './script-table.tsx'
export * from './tables.tsx'
export * from './title-bar.tsx'
export * from './toaster.tsx'
export * from './tooltips.tsx'
export * from './upload.tsx'
