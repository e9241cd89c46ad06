import type { LibraryAsset } from '#common/creation/media.ts'
import { useAssetMediaUrl } from '#ui/creation/media/use-asset-media-url.ts'
import { shownAsset } from '#ui/creation/pieces/index.ts'
import { LazyPicture, MediaCard } from '#ui/kit/parts/index.ts'

type CardProps = { picture: string | undefined; name: string; note?: string; selected: boolean; choose(): void }

/** Clothes or a place to choose, by their picture. */
export const LookCard = ({ picture, name, note, selected, choose }: CardProps) => (
  <MediaCard
    picture={<LazyPicture src={picture} alt="" />}
    title={name}
    text={note}
    chosen={selected}
    onClick={choose}
  />
)

type MaterialCardProps = Pick<CardProps, 'selected' | 'choose'> & { asset: LibraryAsset }

/** The same for a picture that the user has supplied. */
export function PhotoEditMaterialCard({ asset, ...rest }: MaterialCardProps) {
  const picture = useAssetMediaUrl({ ...shownAsset(asset), kind: 'outfit' })
  return <LookCard picture={picture} name={asset.name} {...rest} />
}
