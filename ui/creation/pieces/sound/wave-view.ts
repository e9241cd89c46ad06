/*
 * Adapts WaveSurfer to the `WaveView` that `createWaveform` controls: library events go out
 * through `events`, commands come in through the returned object. The caller must call `destroy`
 * to free the view.
 */
import WaveSurfer from 'wavesurfer.js'
import type { WaveEvents, WaveView } from './waveform.ts'

/** Draws the sound into `container`: what has been played is ink. */
export function openWaveView(container: HTMLElement, events: WaveEvents): WaveView {
  // The waveform is drawn on a canvas, which cannot resolve CSS variables, so their values are
  // read here, once per view.
  const colours = getComputedStyle(container)
  const view = WaveSurfer.create({
    container,
    height: 'auto',
    barWidth: 3,
    barGap: 2,
    barRadius: 2,
    normalize: true,
    waveColor: colours.getPropertyValue('--edge'),
    progressColor: colours.getPropertyValue('--ink'),
    cursorColor: colours.getPropertyValue('--ink'),
    cursorWidth: 2,
    dragToSeek: true,
    hideScrollbar: true,
  })
  view.on('ready', events.ready)
  view.on('timeupdate', events.time)
  view.on('play', events.play)
  view.on('pause', events.pause)
  view.on('finish', events.finish)
  view.on('error', events.error)
  return {
    // A string is loaded as an address; bytes need the library's separate method for blobs.
    load: sound => (typeof sound === 'string' ? view.load(sound) : view.loadBlob(sound)),
    playPause: () => view.playPause(),
    pause: () => view.pause(),
    setTime: seconds => view.setTime(seconds),
    destroy: () => view.destroy(),
  }
}
