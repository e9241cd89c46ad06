import type { ReactNode } from 'react'

const sheet = 'var(--sheet)'
const ink = 'var(--ink)'

/** Each platform's symbol and background, which also differ when the mark is small. */
const marks: Record<string, readonly [ground: string, thing: ReactNode]> = {
  // A phone that plays.
  douyin: [
    '#1a1a1a',
    <>
      <rect x="6" y="3.5" width="8" height="13" rx="2" fill="#ffd0ad" />
      <path d="M8.8 7.6v4.8l3.6-2.4z" fill={ink} />
    </>,
  ],
  // A notebook with a heart.
  xiaohongshu: [
    '#f0716b',
    <>
      <path d="M6 4h7.5c.8 0 1.5.7 1.5 1.5v9c0 .8-.7 1.5-1.5 1.5H6z" fill={sheet} />
      <path d="M4.5 7h2.5M4.5 10h2.5M4.5 13h2.5" />
      <path d="M11 12.5c-3.4-2.2-2-4.9 0-3.3 2-1.6 3.4 1.1 0 3.3z" fill={ink} strokeWidth=".8" />
    </>,
  ],
  // A megaphone.
  wechat_public: [
    '#a9c3a7',
    <>
      <path d="M6.5 12l1.2 4h2.2l-1-3.5" fill={sheet} />
      <path d="M4 8.2v3.6h3.2l6.3 3V5.2l-6.3 3z" fill={sheet} />
      <path d="M16 8.5v3" />
    </>,
  ],
  // A headset.
  wechat_kf: [
    '#8fd0c6',
    <>
      <path d="M5.5 10.5V9.5a4.5 4.5 0 0 1 9 0v1M14.5 14c0 1.8-1.5 2.3-3.5 2.3" />
      <rect x="4" y="9.8" width="3" height="4.8" rx="1.5" fill={sheet} />
      <rect x="13" y="9.8" width="3" height="4.8" rx="1.5" fill={sheet} />
    </>,
  ],
  // Small programs, one of them chosen.
  wechat_mini: [
    '#d4dd92',
    <>
      <rect x="4.5" y="4.5" width="4.6" height="4.6" rx="1.2" fill={sheet} />
      <rect x="4.5" y="10.9" width="4.6" height="4.6" rx="1.2" fill={sheet} />
      <rect x="10.9" y="10.9" width="4.6" height="4.6" rx="1.2" fill={sheet} />
      <circle cx="13.2" cy="6.8" r="2.5" fill={ink} />
    </>,
  ],
  // A shop under its awning.
  wechat_shop: [
    '#f3c667',
    <>
      <path d="M5.2 9v6.8h9.6V9" fill={sheet} />
      <path d="M5 4.2h10l1.5 4.3c0 2-3.2 2-3.3 0 0 2-3.2 2-3.2 0 0 2-3.2 2-3.2 0-.1 2-3.3 2-3.3 0z" fill={ink} />
      <path d="M10 15.8v-3h2.5v3" />
    </>,
  ],
  // Fast forward.
  kuaishou: ['#ff9d5c', <path key="on" d="M4.2 5.5v9l5.8-4.5zM10 5.5v9l5.8-4.5z" fill={sheet} />],
  // Words that fly across a picture.
  bilibili: ['#f5b6d2', <path key="words" d="M9 5.5h7M4 10h3M10 10h3.5M6 14.5h8" strokeWidth="2.4" />],
  // A briefcase.
  wecom: [
    '#9fc0f0',
    <>
      <path d="M7.5 7V5.5c0-.8.5-1.3 1.3-1.3h2.4c.8 0 1.3.5 1.3 1.3V7" />
      <rect x="3.8" y="7" width="12.4" height="8.8" rx="1.8" fill={sheet} />
      <path d="M3.8 11h12.4M10 10.2v1.8" />
    </>,
  ],
  // A camera.
  wx_video: [
    '#d99a6c',
    <>
      <path d="M12 9.5l4.5-2.7v6.4L12 10.5z" fill={ink} />
      <rect x="3.5" y="5.8" width="9" height="8.4" rx="2" fill={sheet} />
      <circle cx="8" cy="10" r="1.6" />
    </>,
  ],
  // A friend.
  wechat_personal: [
    '#e3dcd3',
    <>
      <path d="M4.5 16.2c0-3.4 2.4-4.9 5.5-4.9s5.5 1.5 5.5 4.9z" fill={ink} />
      <circle cx="10" cy="7.2" r="3" fill="#ffd0ad" />
    </>,
  ],
  // A place on a map.
  douyin_local: [
    '#c6b5ee',
    <>
      <path d="M10 16.8c-3.1-3.4-5-5.7-5-8.3a5 5 0 0 1 10 0c0 2.6-1.9 4.9-5 8.3z" fill={sheet} />
      <circle cx="10" cy="8.5" r="1.8" fill={ink} />
    </>,
  ],
}
const unknown = ['#e3dcd3', <circle key="dot" cx="10" cy="10" r="2" fill={ink} />] as const

/** A mark's symbol alone, 20 by 20, for use inside a drawing. */
export function PlatformLines({ platform }: { platform: string }) {
  const [ground, thing] = marks[platform] ?? unknown
  return (
    <g fill="none" stroke={ink} strokeWidth="1.3" strokeLinecap="round" strokeLinejoin="round">
      <rect width="20" height="20" rx="6" fill={ground} stroke="none" />
      {thing}
    </g>
  )
}

/** Our own icon for a platform. */
export const PlatformMark = ({ platform, size = 20 }: { platform: string; size?: number }) => (
  <svg width={size} height={size} viewBox="0 0 20 20" aria-hidden="true" style={{ flex: 'none' }}>
    <PlatformLines platform={platform} />
  </svg>
)
