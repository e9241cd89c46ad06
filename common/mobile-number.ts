/** A mobile number of mainland China, without its country code. */
export const isMobileNumber = (phone: string): boolean => /^1[3-9]\d{9}$/.test(phone)

/**
 * What a field for such a number makes of typed or pasted text: its digits, also full-width ones, without the country
 * code that copied numbers often have.
 */
export const typedMobileNumber = (text: string): string => {
  const digits = text.normalize('NFKC').replace(/\D/g, '')
  return digits.replace(/^(00)?86(?=1)/, '').slice(0, 11)
}
