/*
 * Exports a skill pack as a plugin, located by this module's URL and with the `guided` option on.
 */
import { skillPack } from '../skill-pack.ts'

export const { name, inject, apply } = skillPack('morvia-browser-skills', import.meta.url, { guided: true })
