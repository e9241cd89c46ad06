/** What the page shares with its modules: import from here, and the build takes the page's own copy. */
export { copyText } from '../../kit/notices/copy-text.ts'
export { toast, toastFailure } from '../../kit/notices/toasts.ts'
export { Button, Spinner } from '../../kit/parts/buttons.tsx'
export { classes } from '../../kit/parts/classes.ts'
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
export { Tool } from '../../kit/parts/over/tooltips.tsx'
export { Failure } from '../../kit/parts/shapes/failure.tsx'
export { rankByName } from './rank.ts'
export { withServices } from './services/with-services.ts'
