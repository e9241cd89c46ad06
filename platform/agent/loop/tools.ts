import { Ajv, type ErrorObject } from 'ajv'
import { inputOf } from '#common/agent/parameter.ts'
import { messageOf } from '#common/failure.ts'
import type { Agent, ContentPart, Execution, HostContext, HostServices, Parameter, Tool } from '../contract.ts'

type Schema = Record<string, unknown>

/** Converts a parameter to JSON Schema, which lists the required fields beside `properties` instead of marking each. */
function schemaOf({ required: _, items, properties, ...plain }: Parameter): Schema {
  return { ...plain, ...(items && { items: schemaOf(items) }), ...(properties && fieldsOf(properties)) }
}

function fieldsOf(fields: Record<string, Parameter>): Schema {
  const required = Object.keys(fields).filter(name => fields[name]?.required)
  const properties = Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, schemaOf(field)]))
  return { properties, ...(required.length && { required }) }
}

const inputSchema = ({ parameters }: Pick<Tool, 'parameters'>): Schema => ({
  type: 'object',
  ...fieldsOf(parameters),
})

const ajv = new Ajv({ allErrors: true, strict: false })

const told = ({ instancePath, message, params }: ErrorObject) =>
  `${instancePath.slice(1).replaceAll('/', '.') || 'arguments'}: ${message}${
    'allowedValues' in params ? ` (${JSON.stringify(params.allowedValues)})` : ''
  }`

/** Parses and validates the arguments of a tool's calls. The error says what is wrong, for the model to correct. */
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

type Registered = { tool: Tool; preset: string | null; schema: object; read(text: string): Record<string, unknown> }
type Guard = { agent: Agent; rule(name: string, args: unknown): string | undefined }

type ToolResult = { isError: boolean; content: ContentPart[] }

const text = (words: string): ContentPart[] => [{ type: 'text', text: words }]
const failed = (words: string): ToolResult => ({ isError: true, content: text(words) })

/** How long a cancelled tool may still take to return its result. */
const WIND_DOWN_MS = 1000

/** The registry of tools. A profile's tools are for all agents, a preset's only for its own. */
export function createTools() {
  const registered = new Set<Registered>()
  const guards = new Set<Guard>()
  const limits = new Map<string, readonly string[]>()

  function reaching(preset: string): Map<string, Registered> {
    const only = limits.get(preset)
    const found = new Map<string, Registered>()
    // A preset's own tool overrides the profile's of the same name.
    for (const own of [false, true])
      for (const entry of registered)
        if (own ? entry.preset === preset : entry.preset === null)
          if (!only || only.includes(entry.tool.name)) found.set(entry.tool.name, entry)
    return found
  }

  const service = (caller: HostContext): HostServices['tools'] => ({
    register: tool =>
      caller.effect(() => {
        const entry = { tool, preset: caller.preset, schema: inputSchema(tool), read: argumentReader(tool) }
        registered.add(entry)
        return () => void registered.delete(entry)
      }, `tool ${tool.name}`),
    guard: (agent, rule) =>
      caller.effect(() => {
        const entry = { agent, rule }
        guards.add(entry)
        return () => void guards.delete(entry)
      }, 'tool guard'),
    only: names =>
      caller.effect(() => {
        const { preset } = caller
        if (preset === null) throw new Error('Only a preset can limit its tools')
        limits.set(preset, names)
        return () => void limits.delete(preset)
      }, 'tool limit'),
    list: preset => [...reaching(preset).values()].map(({ tool }) => tool),
    limited: preset => limits.has(preset),
  })

  return {
    service,
    limited: (preset: string) => limits.has(preset),
    labelOf(preset: string, name: string, argumentText: string) {
      const label = reaching(preset).get(name)?.tool.label ?? name
      return typeof label === 'string' ? label : label(inputOf(argumentText))
    },
    /** The tools of a preset as the model request describes them. */
    described: (preset: string) =>
      [...reaching(preset).values()]
        .map(({ tool: { name, description }, schema }) => ({ name, description, input_schema: schema }))
        // A stable order keeps the beginning of every request the same, which the service's prompt cache needs.
        .sort((a, b) => (a.name < b.name ? -1 : 1)),

    /** Runs one call. Failures become error results for the model. Null: the tool was cancelled and didn't return. */
    async run(name: string, argumentText: string, exec: Execution): Promise<ToolResult | null> {
      const entry = reaching(exec.agent.options.preset).get(name)
      if (!entry) return failed(`没有名为 ${name} 的工具。`)
      const work = async (): Promise<ToolResult> => {
        const args = entry.read(argumentText)
        for (const { agent, rule } of guards) {
          const refusal = agent.id === exec.agent.id ? rule(name, args) : undefined
          if (refusal) return failed(refusal)
        }
        const value = await entry.tool.execute(args, exec)
        const shown =
          entry.tool.output?.render(args, value) ?? (typeof value === 'string' ? value : JSON.stringify(value))
        return { isError: false, content: typeof shown === 'string' || shown === undefined ? text(shown ?? '') : shown }
      }
      const running = work().catch(error => failed(messageOf(error) || '这一步没有完成。'))
      return new Promise(resolve => {
        let timer: ReturnType<typeof setTimeout> | undefined
        const stop = () => {
          timer = setTimeout(() => resolve(null), WIND_DOWN_MS)
        }
        if (exec.signal.aborted) stop()
        else exec.signal.addEventListener('abort', stop, { once: true })
        void running.then(result => {
          exec.signal.removeEventListener('abort', stop)
          clearTimeout(timer)
          resolve(result)
        })
      })
    },
  }
}

export type Tools = ReturnType<typeof createTools>
