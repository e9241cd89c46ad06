/*
 * Draws a fixed picture of a project with background music: a card with a track, a waveform and
 * two level meters, and a person beside it. It reads no props or state; the track name, tempo and
 * volume are literal text, and the waveform and meters are mapped from two constants made once at
 * module load.
 */
import { Person } from '#ui/kit/drawings/people.tsx'

/**
 * Heights fall between 8 and 28 in a scattered but repeatable order: 8, 25, 21, 17 and so on. The
 * last bar starts at x 232 and ends at 236, level with the right end of the meters.
 */
const bars = Array.from({ length: 29 }, (_, index) => ({ x: 36 + index * 7, height: 8 + ((17 * index) % 21) }))
const levels = [
  { name: '人声', y: 190, width: 140 },
  { name: '音乐', y: 210, width: 44 },
]

/** A presenter with music under her voice. */
export const BgmIllustration = () => (
  <svg className="bgm-illustration" viewBox="0 0 440 248" role="img" aria-label="背景音乐成片效果示例">
    <rect width="440" height="248" rx="12" fill="var(--draw-sand)" />
    <text x="424" y="104" fontSize="72" fontWeight="600" textAnchor="end" fill="var(--sheet)" opacity="0.6">
      BGM
    </text>
    <g className="drawing" transform="translate(268 68) scale(0.75)">
      <Person hair="bob" top="var(--draw-leaf)" />
    </g>
    <text x="20" y="30">
      ● 使用AI推荐的BGM
    </text>
    <text x="420" y="30" textAnchor="end">
      ♫ BGM背景音乐
    </text>
    <rect x="20" y="46" width="232" height="182" rx="12" fill="var(--sheet)" />
    <text x="36" y="72" fill="var(--quiet)">
      背景音乐
    </text>
    <text x="36" y="98" fontSize="20" fontWeight="600">
      清晨微光
    </text>
    <text x="36" y="118" fill="var(--quiet)">
      96 BPM · 音量 20%
    </text>
    {bars.map(({ x, height }) => (
      <rect key={x} x={x} y={150 - height / 2} width="4" height={height} rx="2" fill="var(--draw-clay)" />
    ))}
    {levels.map(({ name, y, width }) => (
      <g key={name}>
        <text x="36" y={y}>
          {name}
        </text>
        <rect x="70" y={y - 7} width="166" height="6" rx="3" fill="var(--well)" />
        <rect x="70" y={y - 7} width={width} height="6" rx="3" />
      </g>
    ))}
  </svg>
)
