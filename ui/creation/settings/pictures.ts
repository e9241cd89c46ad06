import type { SettingPictures } from '../model/settings/choices.ts'

/** The examples of covers, grades and styles that come with the program. There are none yet: names stand for them. */
export const settingPictures: SettingPictures = {
  styleCovers: new Map(),
  templateCovers: new Map(),
  grades: new Map(),
  styles: new Map(),
}
