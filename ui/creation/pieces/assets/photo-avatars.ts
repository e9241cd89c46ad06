import type { SessionScope } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { photoMaxBytes } from '../pictures/photo-limits.ts'

type Needs = {
  assets(): Promise<readonly LibraryAsset[]>
  normalize(file: File): Promise<File>
  upload(kind: 'photo', name: string, file: File, scope: SessionScope): Promise<LibraryAsset>
  /** False once the account or the project is another one: nothing that follows may happen. */
  holds(): boolean
}

const avatarKinds = ['photo', 'avatar']

/** Uploads a photo as a new avatar under a name of its own. Answers nothing when nobody waits for it any more. */
export async function savePhotoAvatar(
  { name, file, scope }: { name: string; file: File; scope: SessionScope },
  { assets, normalize, upload, holds }: Needs,
): Promise<LibraryAsset | undefined> {
  if (file.size > photoMaxBytes) throw new Error('照片不得超过10MB')
  const known = await assets()
  if (!holds()) return undefined
  if (known.some(asset => avatarKinds.includes(asset.kind) && asset.name === name))
    throw new Error('形象名称已存在，请更换名称')
  const photo = await normalize(file)
  if (!holds()) return undefined
  const saved = await upload('photo', name, photo, scope)
  return holds() ? saved : undefined
}
