import { Ajv, type ErrorObject } from 'ajv'
import type { Parameter, Tool } from '../contract.ts'

type Schema = Record<string, unknown>

/** JSON Schema keeps the names of required fields beside the fields, not on them. */
function schemaOf({ required: _, items, properties, ...plain }: Parameter): Schema {
  return { ...plain, ...(items && { items: schemaOf(items) }), ...(properties && fieldsOf(properties)) }
}

function fieldsOf(fields: Record<string, Parameter>): Schema {
  const required = Object.keys(fields).filter(name => fields[name]?.required)
  const properties = Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, schemaOf(field)]))
  return { properties, ...(required.length && { required }) }
}

export const inputSchema = ({ parameters }: Pick<Tool, 'parameters'>): Schema => ({
  type: 'object',
  ...fieldsOf(parameters),
})

const ajv = new Ajv({ allErrors: true, strict: false })

const told = ({ instancePath, message, params }: ErrorObject) =>
  `${instancePath.slice(1).replaceAll('/', '.') || 'arguments'}: ${message}${
    'allowedValues' in params ? ` (${JSON.stringify(params.allowedValues)})` : ''
  }`

/** Reads the JSON text of a call's arguments and holds it against the tool's schema; fails with what is wrong. */
export function argumentReader(tool: Pick<Tool, 'name' | 'parameters'>) {
  const check = ajv.compile(inputSchema(tool))
  return (text: string): Record<string, unknown> => {
    let value: unknown
    try {
      value = JSON.parse(text.trim() || '{}')
    } catch {
      throw new Error(`参数不是有效的 JSON，请重新调用 ${tool.name}。`)
    }
    if (!check(value))
      throw new Error(`参数不符合要求，请改正后重新调用 ${tool.name}：${(check.errors ?? []).map(told).join('; ')}`)
    return value as Record<string, unknown>
  }
}
