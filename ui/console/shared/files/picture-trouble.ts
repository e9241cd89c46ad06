/** Why a picture can't be taken, at `most` MB; empty when it can. */
export function pictureTrouble({ name, size }: Pick<File, 'name' | 'size'>, most: number, takesGif = false): string {
  const fits = (takesGif ? /\.(png|jpe?g|gif)$/i : /\.(png|jpe?g)$/i).test(name)
  return fits && size > 0 && size <= most * 1_048_576 ? '' : `支持JPG、PNG${takesGif ? '、GIF' : ''}格式，最大${most}MB`
}
