export type TextResult = { id: string; kind: string; provider?: string; text: string }

/** A text request as its key finds it. */
export type TextRequest = {
  id?: string
  key?: string
  kind?: string
  status: string
  result?: TextResult
  error?: { message?: string }
}
