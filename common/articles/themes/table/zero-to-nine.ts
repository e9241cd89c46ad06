import type { ThemeRenderRecord } from '../records.ts'
import {
  band,
  baselineRow,
  beside,
  block,
  body,
  bold,
  h1,
  h2,
  heading,
  headingDrawnByCode,
  leftBand,
  ornament,
  pointer,
  row,
  rule,
  shape,
  span,
  text,
  title,
  white,
} from './markup.ts'

/** The themes 0 to 9. Their colours, sizes and distances are their own and don't follow the program's design. */
export const zeroToNine: readonly ThemeRenderRecord[] = [
  {
    id: 0,
    color: '#111',
    title: leftBand(
      '#dc2626',
      '28px 20px 20px',
      ornament('✦', 12, 6, 'color:#fff;opacity:0.85'),
      title(18, 900, 1.35, '#fff'),
    ),
    heading: row(
      '20px 16px 12px',
      span('flex-shrink:0;padding:4px 10px;background:#dc2626;color:#fff;font-size:15px;font-weight:900', '{{INDEX}}'),
      pointer('#dc2626', 8, 12, 8),
      beside(heading(14, 800, '#111')),
    ),
    paragraph: text('16px', '16px', 1.9, '#444'),
    strong: bold('#dc2626', 800),
    body,
  },
  {
    id: 1,
    color: '#a1a1aa',
    title: band(
      'transparent',
      '26px 20px 14px',
      ornament('墨', 11, 10, 'color:#a1a1aa'),
      title(20, 900, 1.4, '#09090b'),
      rule(32, 2, '#09090b', 12),
    ),
    heading: baselineRow(
      '24px 22px 12px',
      // Aligned to the baseline, with room for descenders.
      shape('width:2px;height:16px;margin:0 8px -2px 0;background:#09090b'),
      beside(heading(14, 800, '#09090b')),
    ),
    paragraph: text('22px', '16px', 1.9, '#3f3f46'),
    strong: bold('#09090b', 900),
    body,
  },
  {
    id: 2,
    color: '#64748b',
    title: band('#6366f1', '26px 20px 28px', ornament('浪', 11, 8, white(0.75)), title(18, 800, 1.4, '#fff')),
    heading: headingDrawnByCode('#64748b'),
    paragraph: text('16px', '16px', 1.9, '#475569'),
    strong: bold('#6366f1', 700),
    body,
  },
  {
    id: 3,
    color: '#22d3ee',
    title: block(
      'padding:24px 18px 20px;background:#0f172a;border-bottom:2px solid #22d3ee;text-align:left',
      ornament('⌁', 10, 8, 'color:#22d3ee'),
      title(18, 800, 1.35, '#22d3ee'),
    ),
    heading: row(
      '24px 16px 10px',
      span('flex-shrink:0;margin-right:6px;font-size:24px;font-weight:900;line-height:1;color:#22d3ee', '{{INDEX}}'),
      pointer('#22d3ee', 7, 10, 8),
      beside(heading(14, 700, '#22d3ee')),
    ),
    paragraph: text('16px', '16px', 1.9, '#94a3b8'),
    strong: bold('#22d3ee', 700),
    body,
  },
  {
    id: 4,
    color: '#b45309',
    title: band(
      '#fef3c7',
      '24px 20px 20px',
      ornament('✿', 11, 8, 'color:#b45309'),
      title(18, 800, 1.4, '#78350f'),
      rule(50, 2, '#d97706', 10),
    ),
    heading: block(
      'margin:24px 20px 14px;text-align:center',
      block('font-size:12px;color:#d97706', '— · —'),
      block(heading(14, 800, '#44403c'), '{{HEADING}}'),
      block('font-size:12px;color:#d97706', '— · —'),
    ),
    paragraph: text('12px', '16px', 1.9, '#44403c'),
    strong: bold('#b45309', 800),
    body,
  },
  {
    id: 5,
    color: '#1a1a1a',
    title: h1(
      'margin:22px 0 14px;padding-bottom:12px;border-bottom:2px solid #07c160;' +
        'text-align:center;font-size:18px;font-weight:bold;color:#1a1a1a',
      '{{TITLE}}',
    ),
    heading: h2(
      'margin:20px 14px 10px;padding-left:10px;border-left:3px solid #07c160;' +
        'font-size:15px;font-weight:bold;line-height:1.4;color:#1a1a1a',
      '{{HEADING}}',
    ),
    paragraph: text('14px', '18px', 1.9, '#3f3f3f'),
    strong: bold('#07c160', 'bold'),
    body,
  },
  {
    id: 6,
    color: '#c8a048',
    title: band(
      '#fffdf8',
      '36px 28px 28px',
      ornament('◆', 11, 16, 'color:#c8a048'),
      title(22, 900, 1.5, '#c8a048'),
      rule(60, 1, '#c8a048', 18),
      rule(40, 1, '#c8a048', 4),
    ),
    heading: row(
      '22px 18px 12px',
      span(
        // Wide numerals such as VIII don't fit into the square.
        'flex-shrink:0;box-sizing:border-box;min-width:26px;height:26px;margin-right:10px;padding:0 3px;' +
          'border:1px solid #c8a048;' +
          'text-align:center;font-size:13px;font-weight:900;line-height:24px;color:#c8a048',
        '{{ROMAN}}',
      ),
      beside(heading(14, 800, '#c8a048')),
    ),
    paragraph: text('18px', '18px', 2, '#5a5a50'),
    strong: bold('#c8a048', 800),
    body,
  },
  {
    id: 7,
    color: '#5b5b7a',
    title: band(
      '#7c5ce7',
      '32px 24px 38px',
      ornament('✦ D E S I G N ✦', 11, 10, white(0.7)),
      title(22, 800, 1.5, '#fff'),
    ),
    heading: headingDrawnByCode('#5b5b7a'),
    paragraph: text('16px', '16px', 1.9, '#4a4a6a'),
    strong: bold('#7c5ce7', 700),
    body,
  },
  {
    id: 8,
    color: '#5a2010',
    title: band(
      '#c75b3a',
      '32px 24px 40px',
      ornament('♦ 观 点 随 笔 ♦', 11, 12, white(0.6)),
      title(22, 900, 1.55, '#fff'),
      rule(60, 2, 'rgba(255,255,255,0.5)', 18),
    ),
    heading: row(
      '20px 18px 12px',
      shape('width:8px;height:8px;margin-right:10px;background:#c75b3a'),
      beside(heading(14, 800, '#5a2010')),
    ),
    paragraph: text('18px', '16px', 2, '#4a3028'),
    strong: bold('#c75b3a', 800),
    body,
  },
  {
    id: 9,
    color: '#4a5a6a',
    title: band(
      '#5bb89a',
      '32px 24px 36px',
      ornament('~ A U R O R A ~', 11, 10, white(0.75)),
      title(22, 800, 1.5, '#fff'),
    ),
    heading: headingDrawnByCode('#4a5a6a'),
    paragraph: text('16px', '16px', 1.9, '#3d4a5a'),
    strong: bold('#5bb89a', 700),
    body,
  },
]
