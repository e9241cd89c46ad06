const FOUND_MS = 2000

/**
 * Whether the program had found an earlier order itself shortly before the button was `pressed`, or has since. The press may
 * have been meant for "查询本次结果", and the same button orders anew by then: it must order nothing. A time in the future means
 * that the computer's clock was set back since, as after a wake: no press would count until then.
 */
export const wasJustFound = (foundAt = 0, pressed = Date.now()): boolean =>
  foundAt > pressed - FOUND_MS && foundAt <= Date.now()
