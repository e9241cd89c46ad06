import type { LibraryAsset } from '#ui/creation/cloud/records.ts'
import { useAssetMediaUrl } from '#ui/creation/media/use-asset-media-url.ts'
import { shownAsset } from '#ui/creation/pieces/index.ts'
import { LazyPicture } from '#ui/kit/parts/index.ts'

type CardProps = { picture: string | undefined; name: string; note?: string; selected: boolean; choose(): void }

/** Clothes or a place to choose, by their picture. */
export const LookCard = ({ picture, name, note, selected, choose }: CardProps) => (
  <button type="button" className="picture-choice" aria-pressed={selected} title={name} onClick={choose}>
    <LazyPicture src={picture} alt="" ratio="3 / 4" />
    <b className="name">{name}</b>
    {note && <span className="small quiet">{note}</span>}
  </button>
)

type MaterialCardProps = Pick<CardProps, 'selected' | 'choose'> & { asset: LibraryAsset }

/** The same for a picture that the user has supplied. */
export function PhotoEditMaterialCard({ asset, ...rest }: MaterialCardProps) {
  const picture = useAssetMediaUrl({ ...shownAsset(asset), kind: 'outfit' })
  return <LookCard picture={picture} name={asset.name} {...rest} />
}
