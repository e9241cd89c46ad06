import Tamsi from './tamsi.svg'
import Vensu from './vensu.svg'

/** Addresses of the QR codes that stand in for a persona's own; scanned, they say that it can't be had now. */
export const personaCodes = { Tamsi, Vensu }
