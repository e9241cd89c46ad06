/*
 * Draws a living room being decorated, with half the wall painted and a designer at work, who is
 * repeated on the phone. The wavy paintEdge string is used twice: closed along the left side as a
 * filled area, then alone as a visible line. The area has no stroke, so only the wavy side gets an
 * outline.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, BEYOND, Frame, Lamp, Pane, Phone, Plant, Room } from '../place.tsx'

const designer: Look = {
  hair: 'bob',
  glasses: true,
  top: 'var(--draw-clay)',
  wears: <path d="M86 128c6 14 22 14 28 0l8 8c-10 18-34 18-44 0z" fill="var(--sheet)" />,
}

/**
 * Each colour also serves as the React key of its sample card, so the list must hold no
 * duplicates. Cards are 30 wide at steps of 34: the fifth covers x 1036 to 1066.
 */
const swatches = ['var(--accent)', 'var(--draw-peach)', 'var(--draw-leaf)', 'var(--draw-sky)', 'var(--draw-clay)']

/** The edge of the painted part of the wall. */
const paintEdge = `M640 ${-BEYOND}${'c-8 30 8 70 0 100'.repeat(BEYOND / 100)}c-8 30 14 60 0 96s12 70-2 110 16 74 2 116 10 80-4 122 16 90 4 136 8 90-2 140`

/**
 * paintEdge starts BEYOND above y=0 and drops 100 with each repeat, so it meets y=0 only if BEYOND
 * is a multiple of 100: 300 would give three waves. The six curves after that add up to 720. The
 * roller is in the designer's group and spans about x 573 to 646, which puts it on the edge near
 * 640; move the figure and the edge together.
 */
export default () => (
  <>
    <Room wall="var(--sheet)" floor="var(--draw-clay)" />
    <path d={`${paintEdge}H0V${-BEYOND}z`} fill="var(--draw-leaf)" stroke="none" />
    <path d={paintEdge} />
    <Pane x={800} y={130} width={240} height={250} />
    <path
      d="M776 120h288M800 120c0 100-10 200-40 290h62c10-90 10-190 8-290zM1040 120c0 100 10 200 40 290h-62c-10-90-10-190-8-290z"
      fill="var(--draw-sand)"
    />
    <Lamp x={520} cord={130} fill="var(--draw-peach)" />
    <Frame x={300} y={170} width={140} height={180}>
      <path d="M24 128h92M24 146h60" />
      <path d="M24 108V66l46-34 46 34v42z" fill="var(--draw-peach)" />
      <path d="M58 108V78h24v30" fill="var(--sheet)" />
    </Frame>
    <At x={40}>
      <path d="M740 736l60-330h24l60 330M812 406l-28 330M760 626h104M772 560h80M784 494h56" />
      <path d="M782 400h60v14h-60z" fill="var(--draw-peach)" />
      <path d="M790 400v-40h44v40z" fill="var(--accent)" />
      <path d="M790 372c14 8 30-4 44 2" />
    </At>
    <path d="M300 640v-90c0-26 16-40 40-40h240c24 0 40 14 40 40v90z" fill="var(--accent)" />
    <path d="M460 510v110M276 690v-88c0-34 48-34 48 0v28h272v-28c0-34 48-34 48 0v88z" fill="var(--accent)" />
    <path d="M296 690v46M624 690v46M460 630v60" />
    <path d="M350 630v-58c0-8 60-8 60 0v58z" fill="var(--sheet)" />
    <At x={586} y={330} scale={1.08}>
      <Figure {...designer} left="up" right="front" legs="var(--ink)" />
      <path d="M6 112V40H50V12" />
      <path d="M-12-8h68v26h-68z" fill="var(--sheet)" />
      <path d="M74 170l58 10-8 52-58-10zM82 186l38 6M80 198l30 5M78 210l34 6" fill="var(--sheet)" />
    </At>
    {swatches.map((fill, place) => (
      <rect key={fill} x={900 + place * 34} y={430} width="30" height="56" rx="4" fill={fill} />
    ))}
    <path d="M880 560h230v16H880zM900 576v160M1090 576v160" fill="var(--draw-sand)" />
    <path d="M900 560c0-12 0-16 12-16h120c12 0 12 16 0 16M940 544h60" fill="var(--sheet)" />
    <Plant x={1066} y={560} scale={0.9} />
    <path d="M900 800h70l-8 40h-54zM900 800c0-34 70-34 70 0" fill="var(--sheet)" />
    <path d="M900 800h70v10c-20 10-40-8-70 4z" fill="var(--accent)" />
    <Phone>
      <Person {...designer} />
    </Phone>
  </>
)
