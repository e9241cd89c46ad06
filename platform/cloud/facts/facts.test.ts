/*
 * Runs mediaFacts on small files of each kind and compares what it reports with values written
 * down by hand. The three helpers build the expected objects, and their defaults stand for the
 * usual fixture, so a row spells out only what differs. File size is in none of these objects, so
 * it is not compared.
 */
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { mediaFacts } from './index.ts'

const sound = (format: string, duration: number) => ({ family: 'sound', format, duration })
const video = (format: string, width = 32, height = 16, has_audio = true) => ({
  family: 'video',
  format,
  duration: 2,
  width,
  height,
  has_audio,
})
const picture = (format: string) => ({ family: 'picture', format, duration: 0, width: 32, height: 16 })

test.each([
  ['turned.mov', video('mov', 16, 32, false)],
  ['film.avi', video('avi')],
  ['film.webm', video('webm')],
  ['recorded.webm', sound('weba', 1.5)],
  ['sound.m4a', sound('m4a', 1.5)],
  ['sound.aac', sound('aac', 1.6)],
  ['sound.flac', sound('flac', 1.5)],
  ['counted.mp3', sound('mp3', 1.58)],
  ['../../samples/music.mp3', sound('mp3', 14.6)],
  ['../../samples/voice.wav', sound('wav', 10)],
  ['../../samples/talk.mp4', { ...video('mp4', 540, 960), duration: 10 }],
  ['../../samples/photo.jpg', { ...picture('jpg'), width: 720, height: 1280 }],
  ['lossy.webp', picture('webp')],
  ['lossless.webp', picture('webp')],
  ['picture.png', picture('png')],
])('%s is what it says of itself', async (name, expected) => {
  const facts = await mediaFacts(fileURLToPath(new URL(`fixtures/${name}`, import.meta.url)))
  // With a precision of 1, closeTo accepts a difference below 0.05 seconds, so 1.58 also passes as
  // 1.6.
  expect(facts).toMatchObject({ ...expected, duration: expect.closeTo(expected.duration, 1) })
})

test('a text is no media', async () => {
  // The test hands over its own source.
  expect(await mediaFacts(fileURLToPath(import.meta.url))).toBeNull()
})
