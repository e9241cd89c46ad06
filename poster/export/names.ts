export type Format = 'png' | 'jpg'

const withoutSigns = (label: string) => label.replace(/[\\/<>:"|?*\u0000-\u001f]/g, '-')

/** The names that the saved files are offered under. */
export const fileNames = {
  current: (label: string, format: Format, hasLayers: boolean) =>
    `海报获客-${withoutSigns(label)}-${hasLayers ? '合成' : '原图'}.${format}`,
  /** A poster inside the archive; `index` is its place among the finished ones. */
  entry: (label: string, format: Format, index: number) =>
    `${String(index + 1).padStart(2, '0')}-${withoutSigns(label)}.${format}`,
  archive: '海报获客-图组.zip',
  long: (format: Format) => `海报获客-详情长图.${format}`,
}
