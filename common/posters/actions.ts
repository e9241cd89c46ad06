import type { PosterBrief, PosterMaterialRole } from './brief.ts'
import type { PosterCapabilities } from './capabilities.ts'
import type { PosterJob, PosterOrder } from './job.ts'
import type { PosterPlan, PosterPlanLookup } from './plan.ts'

/** A row of the account's image library. */
export type PosterBrandAsset = { id: string; asset_id: string; name: string; category: string }

export type PosterImage = { asset: { id: string; kind: string; name?: string }; dataUrl: string }

/** A picture that was taken in from this machine; its `id` is a local media id until a request needs it. */
export type LocalPicture<Role extends string = PosterMaterialRole | (string & {})> = {
  id: string
  name: string
  kind: string
  size: number
  created_at: number
  duration: number
  width?: number
  height?: number
  format?: string
  extension?: string
  /** Where the page can show it from. */
  url: string
  role: Role
}

/** Every poster action with what it takes and what it answers. The host screen answers the first two itself. */
export type PosterActions = {
  select_local: {
    takes: { role: string; items: { name: string; dataUrl: string }[]; max_files?: number; multiple?: boolean }
    /** A list of records with `multiple`, else one record. */
    gives: LocalPicture | { items: LocalPicture[] }
  }
  resolve_local: { takes: { body: PosterBrief }; gives: PosterBrief }

  capabilities: { takes: object; gives: PosterCapabilities }
  brand_assets: { takes: object; gives: { items: PosterBrandAsset[] } }
  load: { takes: object; gives: unknown }
  save: { takes: { state: unknown }; gives: { saved: true } }
  'remove-work': { takes: { project_id: string; asset_ids: string[] }; gives: { removed: true } }
  upload: {
    takes: { multiple?: boolean; max_files?: number; role?: string }
    gives: { cancelled: true } | { id: string; role?: string } | { items: { id: string; role?: string }[] }
  }
  prepare: { takes: { key: string; body: PosterBrief }; gives: PosterPlan }
  plan_status: { takes: { key: string }; gives: PosterPlanLookup }
  /** `resend`: an order that never reached the cloud, or was refused there, goes out anew under its own key. */
  generate: { takes: { key: string; body: PosterOrder; resend?: boolean }; gives: PosterJob }
  status: { takes: { job_id: string } | { key: string }; gives: PosterJob }
  recover: { takes: { job_id: string; recompose?: boolean }; gives: PosterJob }
  image: { takes: { asset_id: string }; gives: PosterImage }
  result: { takes: { asset_id: string }; gives: { path: string; alreadySaved: boolean } }
  export: { takes: { name: string; dataUrl: string }; gives: { canceled: true } | { canceled: false; path: string } }
}

export type PosterAction = keyof PosterActions
