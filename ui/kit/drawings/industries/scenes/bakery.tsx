/*
 * Draws a bakery front with filled shelves on the left, the owner behind a window on the right,
 * and the same owner again on a phone. Later elements paint over earlier ones, so the shelf lines
 * precede the goods and Phone closes the scene.
 */
import { ShopOwner } from '../../people.tsx'
import { At, Clip, Ground, Lamp, Phone, Plant, Tree } from '../place.tsx'
import { Cup, Shop } from '../things.tsx'

/**
 * Origin is the lower left corner, so y is simply the shelf's y. The base is 70 wide, against 56
 * for Roll.
 */
const Loaf = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M0 0v-14c-8-4-6-18 8-18h54c14 0 16 14 8 18V0z" fill="var(--draw-clay)" />
    <path d="M16-24l6 10M32-24l6 10M48-24l6 10" />
  </At>
)
const Roll = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M0 0c0-16 12-24 28-24S56-16 56 0z" fill="var(--draw-clay)" />
    <path d="M16-17l6 8M28-19l4 8" />
  </At>
)
/**
 * Shelf goods must end before the divider at x=462: the last top Roll covers 398 to 454. That
 * divider is also the left edge of the Clip frame, so move both together.
 */
export default () => (
  <>
    <Ground />
    <Tree x={340} />
    <Tree x={1016} />
    <Shop sign="小满面包房" awning="var(--accent)" before={<Plant x={810} y={736} scale={0.8} />}>
      <path d="M212 452h250M212 540h250M462 372v264" />
      <Loaf x={240} y={452} />
      <Roll x={336} y={452} />
      <Roll x={398} y={452} />
      <Roll x={236} y={540} />
      <Roll x={298} y={540} />
      <Loaf x={372} y={540} />
      <Cup x={244} y={636} />
      <Cup x={296} y={636} />
      <Loaf x={352} y={636} />
      <Clip frame={<rect x="462" y="372" width="310" height="264" />}>
        <Lamp x={500} y={372} cord={26} />
        <Lamp x={740} y={372} cord={26} />
        <At x={498} y={376} scale={1.22}>
          <ShopOwner />
        </At>
      </Clip>
    </Shop>
    <Phone>
      <ShopOwner />
    </Phone>
  </>
)
