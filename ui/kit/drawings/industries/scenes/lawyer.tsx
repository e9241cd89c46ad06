/*
 * Draws a law office: a wall of books, two frames, and the lawyer behind a desk with the scales on
 * it. The books are computed from their place and a turn number, so a redraw gives the same
 * shelves. Chair, lawyer and desk are painted in that order, and the desk covers whatever of the
 * lawyer reaches below 590.
 */
import { type Look, Person, Suit } from '../../people.tsx'
import { At, Frame, Phone, Plant, Room, Words } from '../place.tsx'

const lawyer: Look = { hair: 'bun', glasses: true, top: 'var(--ink)', wears: <Suit tie="var(--draw-peach)" /> }

/**
 * Books step through this list by five, so its length must not be a multiple of 5, or a whole row
 * would get one colour. With six entries and `turn` 0 the first books take 0, 5, 4, and neighbours
 * differ.
 */
const bindings = [
  'var(--draw-clay)',
  'var(--sheet)',
  'var(--draw-leaf)',
  'var(--draw-peach)',
  'var(--ink)',
  'var(--draw-sky)',
]
/** A full bookshelf, 250 wide; `turn` varies the order of the books. */
const Books = ({ x, y, turn }: { x: number; y: number; turn: number }) => (
  <At x={x} y={y}>
    {Array.from({ length: 11 }, (_, place) => {
      // Gives 66, 74, 82 or 90, which fits under the 112 of a shelf. For `turn` 1, place 1 gives
      // 12 % 4 = 0 and so 66, while place 2 gives 19 % 4 = 3 and so 90.
      const height = 66 + ((place * 7 + turn * 5) % 4) * 8
      return (
        <path
          key={String(place)}
          d={`M${place * 22} 0v-${height}h22V0zM${place * 22} -${height - 14}h22`}
          fill={bindings[(place * 5 + turn) % bindings.length]}
        />
      )
    })}
  </At>
)
/** The scales of justice. */
const Scales = () => (
  <>
    <path d="M-34 0h68v-12h-68zM-6-12h12v-170H-6z" fill="var(--accent)" />
    <path d="M-104-160C-60-160-40-186 0-186s60 26 104 26" />
    <circle cy="-190" r="10" fill="var(--accent)" />
    <path d="M-104-160l-34 74M-104-160l34 74M104-160l-34 74M104-160l34 74" />
    <path d="M-144-86h80c-6 30-74 30-80 0zM64-86h80c-6 30-74 30-80 0z" fill="var(--accent)" />
  </>
)

/**
 * Shelves repeat every 124: an opening of 112 and a board of 12. Books hang upwards from their
 * foot, so their `y` is the opening's lower edge, 100 + 112 = 212 for the first.
 */
export default () => (
  <>
    <Room wall="var(--draw-leaf)" floor="var(--draw-clay)" />
    <path d="M290 80h560v656H290z" fill="var(--draw-clay)" />
    {[0, 1, 2, 3].map(shelf => (
      <g key={shelf}>
        <path
          d={`M306 ${100 + shelf * 124}h256v112H306zM578 ${100 + shelf * 124}h256v112H578z`}
          fill="var(--draw-sand)"
        />
        <Books x={310} y={212 + shelf * 124} turn={shelf} />
        <Books x={584} y={212 + shelf * 124} turn={shelf + 3} />
      </g>
    ))}
    <Frame x={900} y={120} width={180} height={130}>
      <path d="M14 14h152v102H14zM44 64h92M56 82h68" />
      <Words x={90} y={48} size={20}>
        律师执业证
      </Words>
    </Frame>
    <Frame x={900} y={290} width={180} height={90} fill="var(--ink)">
      <Words x={90} y={56} size={28} spacing={4} fill="var(--sheet)">
        明理律所
      </Words>
    </Frame>
    <path d="M514 600c-16-120-12-210 20-224h116c32 14 36 104 20 224z" fill="var(--draw-peach)" />
    <At x={452} y={270} scale={1.4}>
      <Person {...lawyer} />
    </At>
    <path d="M300 590h800v26H300z" fill="var(--draw-sand)" />
    <path d="M330 616h740v180H330z" fill="var(--sheet)" />
    <path d="M360 640h200v132H360zM840 640h200v132H840zM590 640h220v132H590z" />
    <At x={890} y={590} scale={0.98}>
      <Scales />
    </At>
    <path d="M340 590v-20h130v20zM352 570v-20h110v20zM346 550v-18h120v18z" fill="var(--draw-peach)" />
    <path d="M650 590l20-14h110l-14 14z" fill="var(--sheet)" />
    <path d="M730 580l54-40" strokeWidth="4" />
    <Plant x={1130} y={736} scale={1.8} />
    <Phone wall="var(--draw-sand)">
      <Person {...lawyer} />
    </Phone>
  </>
)
