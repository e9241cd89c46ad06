export type Format = 'png' | 'jpg'

/** A label as part of a file's name: without the signs that names can't hold, and no longer than file systems take. */
const named = (label: string) => [...label.replace(/[\\/<>:"|?*\u0000-\u001f]/g, '-')].slice(0, 60).join('')

/** The names that the saved files are offered under. */
export const fileNames = {
  current: (label: string, format: Format, hasLayers: boolean) =>
    `海报获客-${named(label)}-${hasLayers ? '合成' : '原图'}.${format}`,
  /** A poster inside the archive; `index` is its place among the finished ones. */
  entry: (label: string, format: Format, index: number) =>
    `${String(index + 1).padStart(2, '0')}-${named(label)}.${format}`,
  archive: '海报获客-图组.zip',
  long: (format: Format) => `海报获客-详情长图.${format}`,
}
