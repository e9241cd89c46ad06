import type { Protocol, Session } from '../browser/protocol.ts'

/** Runs a script in the page's own world and waits for its value. */
export async function evaluate<T>(
  session: Session,
  expression: string,
  options: Partial<Protocol.Runtime.evaluateParameters> = {},
): Promise<T> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    ...options,
  })
  if (exceptionDetails) {
    const { exception, text } = exceptionDetails
    const told = exception?.description ?? String(exception?.value ?? text)
    // An error describes itself with its name before and its stack after the message.
    throw new Error(told.replace(/\n\s+at [\s\S]*$/, '').replace(/^Error: /, ''))
  }
  return result.value as T
}
