/**
 * Writes whole numbers as Roman numerals, taking the largest value that still fits until nothing
 * is left (9 gives IX), and as Chinese numerals, where 10 is 十, 21 is 二十一 and 0 is 零.
 */
const romans = Object.entries({
  M: 1000,
  CM: 900,
  D: 500,
  CD: 400,
  C: 100,
  XC: 90,
  L: 50,
  XL: 40,
  X: 10,
  IX: 9,
  V: 5,
  IV: 4,
  I: 1,
})

export function roman(number: number): string {
  let [rest, text] = [number, '']
  for (const [letters, value] of romans)
    while (rest >= value) {
      text += letters
      rest -= value
    }
  return text
}

const digits = '零一二三四五六七八九'

/** From 100 on in decimal digits. */
export function chinese(number: number): string {
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  if (tens > 9) return String(number)
  if (tens === 0) return digits.charAt(ones)
  return `${tens > 1 ? digits.charAt(tens) : ''}十${ones > 0 ? digits.charAt(ones) : ''}`
}
