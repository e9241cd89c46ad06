/*
 * Puts the two functions of window.posterTrial in place, through which a browser test draws a
 * poster on the page and exports it. The export returns as a data URL, since a Blob can't be
 * passed out of the page as it is.
 */
import { compositeSvg } from '../../layers/index.ts'
import { dataUrlOf } from '../../pictures/local-images.ts'
import { draw, warmFonts } from '../../view/index.ts'
import { imageBlob } from '../raster.ts'
import type {} from './poster.ts'

window.posterTrial = {
  async show(item, width) {
    await warmFonts()
    draw(document.body, compositeSvg(item, false))
    const poster = document.body.firstElementChild
    if (poster instanceof SVGElement)
      Object.assign(poster.style, { display: 'block', width: `${width}px`, height: 'auto' })
  },
  save: async item => dataUrlOf(await imageBlob(item, 'png', false)),
}
