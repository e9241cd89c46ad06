import { lazy } from 'react'

/** Loaded when the user asks for help. */
export const CustomerServiceDialog = lazy(async () => ({
  default: (await import('./customer-service-dialog.tsx')).CustomerServiceDialog,
}))
