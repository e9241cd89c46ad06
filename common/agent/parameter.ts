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
