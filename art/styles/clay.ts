/*
 * Draws a clay scene by sending flat SVG shapes through two lighting filters, a shallow one for
 * small parts and a deep one for large parts. Helpers build balls and rolls, which are grouped,
 * filtered, placed and set swaying in coarse steps. The picture of the person is loaded first, so
 * the drawing is a promise. The parts are then joined from back to front, with the filters'
 * definitions ahead of them.
 */
import { cutOut } from './pictures.ts'
import { at, enters, filtered, ground, image, sways, times } from './stage.ts'

/** Filters that give a flat shape a kneaded outline, relief of this depth, thumb marks and a shadow. */
const kneading = (id: string, depth: number) => `
  <filter id="${id}" filterUnits="userSpaceOnUse" x="-160" y="-160" width="900" height="560" color-interpolation-filters="sRGB">
    <feTurbulence type="fractalNoise" baseFrequency=".045" numOctaves="2" seed="4" result="marks"/>
    <feDisplacementMap in="SourceGraphic" scale="${Math.min(5, depth)}" xChannelSelector="R" yChannelSelector="G"/>
    <feGaussianBlur stdDeviation=".45" result="shape"/>
    <feGaussianBlur stdDeviation="${depth}"/>
    <feComposite in2="marks" operator="arithmetic" k2=".9" k3="${0.5 / depth}" result="relief"/>
    <feDiffuseLighting surfaceScale="${depth * 2.1}" diffuseConstant="1.17" lighting-color="#fff6ee"><feDistantLight azimuth="235" elevation="58"/></feDiffuseLighting>
    <feGaussianBlur stdDeviation="${depth / 7 + 0.3}"/>
    <feComposite in2="shape" operator="arithmetic" k1=".72" k3=".32"/>
    <feComposite in2="shape" operator="in"/>
    <feDropShadow dx="${depth * 0.6}" dy="${depth * 0.8}" stdDeviation="${depth * 0.6}" flood-color="#40303c" flood-opacity=".32"/>
  </filter>`

/**
 * The names here and in `large` must match the ids that `clay` gives to `kneading`.
 */
const small = (shape: string) => filtered('small', shape)
const large = (shape: string) => filtered('large', shape)
const ball = (x: number, y: number, radius: number, fill: string) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`
/**
 * The page's style gives strokes round caps, so a thick line looks like a rolled sausage of clay.
 */
const roll = (path: string, colour: string, width: number) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`

/** Stop motion: a few steps a second. */
const BY_HAND = 'steps(9)'

/**
 * The balls and the roll share one filter, so they melt into a single lump; filtered one by one,
 * each would show its own edge and shadow.
 */
const cloud = large(
  `${ball(0, 0, 22, '#fff')}${ball(30, -13, 28, '#fff')}${ball(60, 2, 21, '#fff')}${roll('M0 8h58', '#fff', 30)}`,
)

/**
 * Stem and leaf come first, the petals over them and the yellow centre last. The whole plant sways
 * about its foot.
 */
function flower(x: number, y: number, colour: string, scale: number) {
  // Six petals stand 60 degrees apart. Each is turned inside its filter rather than outside, so
  // that light and shadow fall the same way on all of them.
  const petals = times(6, petal => at(0, 0, small(at(0, 0, ball(0, -17, 11, colour), petal * 60))))
  const plant = `${small(roll('M0 0q6 36-2 80M2 48q14-4 22-16', '#4c9e54', 9))}${petals}${small(ball(0, 0, 10, '#ffd447'))}`
  return at(x, y, sways('rotate(-6deg)', 'rotate(6deg)', plant, 'transform-origin: bottom', BY_HAND), 0, scale)
}

/** A morning of modelling clay around one of the traced people. */
export async function clay() {
  const rays = small(times(10, ray => at(0, 0, roll('M0 -46v-11', '#ffab3d', 11), ray * 36)))
  // Only the rays turn. The face lies outside the filters and the swaying group, so it stays flat
  // and upright.
  const sun = `${sways('rotate(0)', 'rotate(24deg)', rays, '', BY_HAND)}${large(ball(0, 0, 35, '#ffcf45'))}
    ${ball(-11, -5, 3.2, '#5b3a28')}${ball(11, -5, 3.2, '#5b3a28')}${roll('M-9 8q9 10 18 0', '#d9573b', 3.6)}`
  // The radii are 154, 129 and 104. At a width of 26 and steps of 25 the bands overlap by 1, which
  // leaves no gap between them.
  const rainbow = ['#f5796b', '#ffc857', '#7fcf9c'].map((colour, index) => {
    const radius = 154 - index * 25
    return large(roll(`M${-radius} 250v-80a${radius} ${radius} 0 0 1 ${2 * radius} 0v80`, colour, 26))
  })
  // The three characters start at 0.1, 0.4 and 0.7 seconds, with the middle one 14 higher and
  // upright, its neighbours tilted 6 degrees outwards.
  const words = ['#f56a5e', '#ffb52e', '#8f7be8'].map((colour, index) => {
    const sign = `<text font-size="88" text-anchor="middle" fill="${colour}" stroke="${colour}" stroke-width="${index === 1 ? 4 : 6}">${'早上好'[index]}</text>`
    // With its origin at the bottom, the flattened character rises from its foot, in five jumps.
    const how = { easing: 'steps(5)', lasts: 0.4, style: 'transform-origin: bottom' }
    // Place and tilt go on an outer group because the animation's CSS transform would replace a
    // transform attribute on the same element.
    return at(
      384 + index * 96,
      226 - (index % 2) * 14,
      enters(0.1 + index * 0.3, 'scale(1.4, .1)', small(sign), how),
      index * 6 - 6,
    )
  })
  // 315 by 420 keeps the 3:4 ratio of the 480 by 640 picture, so nothing is cropped.
  const person = image(await cutOut('apron'), 315, 420, 'style="filter: drop-shadow(8px 8px 7px #40303c55)"')
  // The order is the depth. The person stands between the two hills, and the front one hides the
  // lower edge of the picture.
  return `${kneading('small', 3.2)}${kneading('large', 8)}
    <linearGradient id="sky" x2="0" y2="1"><stop stop-color="#9ddcf0"/><stop offset="1" stop-color="#e2f6f0"/></linearGradient>
    ${ground('url(#sky)')}${at(566, 68, sun)}${at(152, 96, rainbow.join(''))}
    ${at(372, 66, sways('translateX(-10px)', 'translateX(10px)', cloud, '', BY_HAND))}
    ${at(4, 66, cloud, 0, 0.7)}
    ${large('<path d="M220 400V320q120-70 240-40t220-24v144Z" fill="#a5d977"/>')}
    ${at(-4, 34, sways('rotate(-2.5deg)', 'rotate(2.5deg)', person, 'transform-origin: bottom', BY_HAND))}
    ${large('<path d="M-40 400V322q120-16 260 10t460-12v80Z" fill="#6fc06a"/>')}
    ${words.join('')}
    ${flower(338, 296, '#fff', 0.9)}${flower(590, 284, '#ff8fa8', 1.05)}${flower(34, 312, '#ff8fa8', 0.75)}
    ${at(466, 306, `${small(roll('M0 0v32', '#fff3df', 20))}${large('<path d="M-36 8c0-50 72-50 72 0q-36 10-72 0" fill="#f0604f"/>')}${small(ball(-14, -8, 6, '#fff') + ball(8, -17, 5, '#fff') + ball(19, -1, 5, '#fff'))}`)}`
}
