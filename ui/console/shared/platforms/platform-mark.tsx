/** A sign of our own for each platform, told apart by colour and character where it is small. */
const marks: Record<string, readonly [character: string, background: string]> = {
  douyin: ['抖', '#1f2937'],
  xiaohongshu: ['红', '#be123c'],
  wechat_public: ['公', '#15803d'],
  wechat_kf: ['服', '#0f766e'],
  wechat_mini: ['程', '#4d7c0f'],
  wechat_shop: ['店', '#b45309'],
  kuaishou: ['快', '#c2410c'],
  bilibili: ['哔', '#be185d'],
  wecom: ['企', '#1d4ed8'],
  wx_video: ['视', '#a16207'],
  wechat_personal: ['微', '#166534'],
  douyin_local: ['客', '#6d28d9'],
}

/**
 * An unlisted platform falls back to a grey square with a dot, so a new platform still gets a mark
 * before it has an entry in `marks`. The viewBox stays 20 by 20 whatever `size` is, so the
 * character scales with its square. Screen readers skip the drawing because of `aria-hidden`.
 */
export function PlatformMark({ platform, size = 20 }: { platform: string; size?: number }) {
  const [character, background] = marks[platform] ?? ['·', '#57534e']
  return (
    <svg width={size} height={size} viewBox="0 0 20 20" aria-hidden="true" style={{ flex: 'none' }}>
      <rect width="20" height="20" rx="6" fill={background} />
      <text x="10" y="14.2" textAnchor="middle" fontSize="12" fontWeight="600" fill="#fff">
        {character}
      </text>
    </svg>
  )
}
