import Tamsi from './tamsi.svg'
import Vensu from './vensu.svg'

/**
 * URLs of the QR codes that replace a persona's own while that can't be loaded; scanned, they say that it isn't
 * available.
 */
export const personaCodes = { Tamsi, Vensu }
