/** Code shared with the page's modules: what they import from here isn't bundled but taken from the page. */

export { Failure } from '#ui/kit/parts/faces.tsx'
export { copyText } from '../../kit/notices/copy-text.ts'
export { toast, toastFailure } from '../../kit/notices/toasts.ts'
export { Button, Spinner } from '../../kit/parts/buttons.tsx'
export { classes } from '../../kit/parts/classes.ts'
export { Radios } from '../../kit/parts/fields/choices.tsx'
export { Checkbox, Field, Input } from '../../kit/parts/fields/fields.tsx'
export {
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../../kit/parts/over/dialogs.tsx'
export { MenuItem } from '../../kit/parts/over/menus.tsx'
export { Tool } from '../../kit/parts/over/tooltips.tsx'
export { LazyPicture } from '../../kit/parts/pictures.tsx'
export { StepLine } from './items/step.tsx'
export { rankByName } from './rank.ts'
export { usePage, useService, useSessionId, withServices } from './services/use-page.ts'
export { useSettings } from './settings/use-settings.ts'
