/*
 * Exports a skill pack as a plugin, located by this module's URL, without further options.
 */
import { skillPack } from '../skill-pack.ts'

export const { name, inject, apply } = skillPack('morvia-independent-skills', import.meta.url)
