/** A field of a tool's arguments. `required` stands on the field itself; the agent layer makes JSON Schema of it. */
export type Parameter = {
  /** Absent where `oneOf` says what may stand there. */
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

/** The builders of fields, by type. */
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
