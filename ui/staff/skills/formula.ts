/** The formula that combines a filter's conditions, as tokens: "1 且 ( 2 或 3 )". */

/** Splits a formula into tokens and skips everything else. */
export const readFormula = (text: string): string[] => text.match(/[1-9]\d*|[且或()]/g) ?? []

const isNumber = (token: string | undefined) => token !== undefined && /^\d/.test(token)

/** Which tokens are allowed at the cursor, an index between the tokens. */
export function fitting(tokens: readonly string[], cursor: number) {
  const before = tokens.slice(0, cursor)
  const count = (sign: string) => before.filter(token => token === sign).length
  const last = before.at(-1)
  const wantsOperand = last === undefined || '(且或'.includes(last)
  return {
    number: wantsOperand && !isNumber(tokens[cursor]),
    '(': wantsOperand,
    ')': !wantsOperand && count('(') > count(')'),
    且: !wantsOperand,
    或: !wantsOperand,
  }
}

export const putToken = (tokens: readonly string[], cursor: number, token: string): string =>
  tokens.toSpliced(cursor, 0, token).join(' ')
