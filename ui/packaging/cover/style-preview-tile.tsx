/**
 * Draws a small SVG scene on a coloured ground, with the shapes kept as constants and the colours
 * taken from CSS custom properties, so that the stylesheet decides them. Index 0 gets the lettered
 * picture on the ink ground; other indexes get a composition on sand, or the shared last picture
 * once the list runs out.
 */
const [ink, sheet, accent] = ['var(--ink)', 'var(--sheet)', 'var(--accent)']
const [sand, peach, clay, leaf] = ['sand', 'peach', 'clay', 'leaf'].map(name => `var(--draw-${name})`)

/**
 * Drawn in the sheet colour because this picture alone lies on ink.
 */
const lettered = (
  <g fill="none" stroke={sheet} strokeWidth={3}>
    <path d="M44 54V28l14 17 14-17v26M112 33a14 14 0 1 0 3 9h-13" />
    <path d="M12 66c22 8 46-6 68 0s44 6 68-4M20 16h14M27 9v14" strokeWidth={1.5} />
    <circle cx={134} cy={20} r={6} stroke={accent} />
  </g>
)

/**
 * Found by `index - 1`, since index 0 has its own picture: index 1 shows the first entry and index
 * 5 the fifth. Inserting an entry shifts the pictures after it to other styles.
 */
const compositions = [
  <>
    <path d="M18 14h70v52H18z" fill={sheet} />
    <path d="M26 26h40M26 38h54M26 47h54M26 56h30" stroke={ink} strokeWidth={3} />
    <circle cx={116} cy={40} r={24} fill={clay} />
    <circle cx={136} cy={20} r={7} fill={accent} />
  </>,
  <>
    <path d="M10 22l52-12 6 14-4 10 8 12-2 14-50 10z" fill={clay} />
    <path d="M76 16l70 6-4 46-70-4 6-14-4-12 6-10z" fill={sheet} />
    <circle cx={110} cy={42} r={14} fill={accent} />
  </>,
  <>
    <circle cx={44} cy={42} r={22} fill={peach} />
    <path
      d="M16 56c18-44 34-40 38-18s22 24 34-2 34-18 54-8m-12-10 12 10-14 8"
      fill="none"
      stroke={ink}
      strokeWidth={3}
    />
  </>,
  <>
    <path d="M22 70V46h34v24z" fill={clay} />
    <path d="M62 70V30h34v40z" fill={accent} />
    <path d="M102 70V14h34v56z" fill={leaf} />
    <circle cx={39} cy={30} r={10} fill={peach} />
  </>,
  <>
    <circle cx={116} cy={26} r={14} fill={accent} />
    <path d="M0 80V56c30-34 56-26 84 24z" fill={leaf} />
    <path d="M46 80c30-40 72-42 114-14v14z" fill={clay} />
  </>,
]

/**
 * Index 6 looks up entry 5, which doesn't exist, and so falls back to this picture, as do higher
 * indexes.
 */
const further = (
  <>
    <path d="M30 70V44a26 26 0 0 1 52 0v26z" fill={clay} />
    <circle cx={108} cy={50} r={20} fill={peach} />
    <circle cx={128} cy={22} r={9} fill={leaf} />
  </>
)

/** A decorative picture for the built-in style at this index; the style's name belongs beside it. */
export const StylePreviewTile = ({ index }: { index: number }) => (
  <svg
    viewBox="0 0 160 80"
    width="100%"
    height="100%"
    preserveAspectRatio="xMidYMid slice"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
  >
    <path d="M0 0h160v80H0z" fill={index === 0 ? ink : sand} />
    {index === 0 ? lettered : (compositions[index - 1] ?? further)}
  </svg>
)
