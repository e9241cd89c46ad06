/*
 * Turns picked files or a brand image into pictures with a role and appends them to the refs of a
 * form. Both ways go through one shared step, which hands the reading and the failure toast to the
 * workspace's work and keeps adding true until that is over; further picks are ignored meanwhile.
 */
import { useState } from 'react'
import type { BrandAsset, LibraryAsset } from '#common/creation/media.ts'
import type { MaterialRole } from '#common/creation/models.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import type { CreationForm, Material } from '#ui/creation/model/form/form.ts'
import { useWork } from '#ui/creation/workspace/workflow.tsx'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { brandImageRoles, roleFor } from './rules.ts'

type Needs = {
  /** How many more pictures can be added. */
  room: number
  allowed: readonly MaterialRole[]
  /** What the user says that new pictures are for. */
  wished: MaterialRole
  readForm(): CreationForm
  update(change: Partial<CreationForm>): void
  upload(file: File): Promise<LibraryAsset>
}

/** Adds pictures behind those of the form: all that were picked together, or none. */
export function usePictureAdding({ room, allowed, wished, readForm, update, upload }: Needs) {
  const work = useWork()
  const [adding, setAdding] = useState(false)

  async function add(read: () => Promise<Material[]>) {
    setAdding(true)
    // readForm is called only once the pictures are there, so that refs changed during a long
    // upload aren't overwritten with an older list.
    await work.run(read(), pictures => update({ refs: [...readForm().refs, ...pictures] }), toastFailure)
    setAdding(false)
  }

  return {
    adding,
    async addFiles(files: readonly File[]) {
      if (adding || files.length === 0) return
      // Too many files are refused as a whole: with room for 2, picking 3 uploads none.
      if (files.length > room) return void toast.error('图片数量超过当前模型上限')
      await add(async () => {
        const pictures: Material[] = []
        // Uploading one by one keeps the order of the files, and a single failure rejects the
        // whole read, so the form gets nothing.
        for (const file of files) pictures.push({ ...(await upload(file)), role: roleFor(allowed, wished) })
        return pictures
      })
    },
    async addBrandImage({ asset_id, category }: BrandAsset) {
      if (adding || room < 1) return
      await add(async () => {
        const { asset, url } = await cloudApi.media(asset_id)
        return [{ ...asset, url, role: roleFor(allowed, brandImageRoles[category], wished) }]
      })
    },
  }
}
