import { isRecord, type PlainRecord } from '../checks.ts'

/** A tool parameter. `required` is a member of the parameter itself; the agent runtime converts it to JSON Schema. */
export type Parameter = {
  /** Absent if `oneOf` lists the allowed types. */
  type?: 'string' | 'number' | 'integer' | 'boolean' | 'array' | 'object'
  description?: string
  required?: boolean
  enum?: readonly (string | number)[]
  oneOf?: readonly Parameter[]
  items?: Parameter
  properties?: Record<string, Parameter>
  additionalProperties?: boolean
  minLength?: number
  maxLength?: number
  minItems?: number
  maxItems?: number
  minimum?: number
  maximum?: number
  pattern?: string
}

/** The parsed arguments of a tool call; empty when they are no JSON object. */
export function inputOf(text: string): PlainRecord {
  try {
    const value: unknown = JSON.parse(text.trim() || '{}')
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

/** Shorthands for parameters, by type. */
export const text = (description: string, more: Parameter = {}): Parameter => ({ type: 'string', description, ...more })
export const number = (description: string, more: Parameter = {}): Parameter => ({
  type: 'number',
  description,
  ...more,
})
export const whole = (description: string, more: Parameter = {}): Parameter => ({
  type: 'integer',
  description,
  ...more,
})
export const flag = (description: string): Parameter => ({ type: 'boolean', description })
export const choice = (description: string, values: readonly string[]): Parameter => text(description, { enum: values })
export const list = (description: string, items: Parameter): Parameter => ({ type: 'array', description, items })
export const record = (description: string, properties: Record<string, Parameter>): Parameter => ({
  type: 'object',
  description,
  properties,
  additionalProperties: false,
})
