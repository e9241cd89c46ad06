import { Failure } from '#common/failure.ts'

/** Width divided by height; null for what is no ratio. */
export function ratioOf(text: unknown): number | null {
  const [, width, height] = /^(\d+(?:\.\d+)?):(\d+(?:\.\d+)?)$/.exec(String(text)) ?? []
  const ratio = Number(width) / Number(height)
  return ratio > 0 && Number.isFinite(ratio) ? ratio : null
}

/** The offered format that is most like the wanted one. */
export function closestRatio(requested: string, supported: unknown): string {
  const offered = (Array.isArray(supported) ? supported : []).filter(
    (text): text is string => typeof text === 'string' && ratioOf(text) !== null,
  )
  const [first] = offered
  if (first === undefined) throw new Failure('图片服务暂无可用画幅，请稍后重试')
  const wanted = ratioOf(requested)
  if (offered.includes(requested)) return requested
  if (wanted === null) return first
  const distance = (text: string) => Math.abs(Math.log((ratioOf(text) ?? 0) / wanted))
  return offered.reduce((closest, text) => (distance(text) < distance(closest) ? text : closest), first)
}
