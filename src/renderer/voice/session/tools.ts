/** What the voice model may call, and the record of its calls. */
import * as z from 'zod/mini'
import type { Fields } from '../../../lib/base/json/fields'

export interface RealtimeTool {
  type: 'function'
  name: string
  description: string
  parameters: Fields
}

export interface VoiceTool<Args = unknown> {
  name: string
  realtimeTool: RealtimeTool
  /** Throws for what isn't JSON or doesn't fit the schema. */
  parseArguments(text: string): Args
  execute(args: Args): Promise<unknown>
}

export interface VoiceToolCall {
  id: string
  responseId?: string
  sequence: number
  name: string
  status: 'running' | 'success' | 'error' | 'skipped'
  /** Unparsed, as the model wrote them, if they aren't valid. */
  args: unknown
  output?: unknown
  error?: { message: string }
  startedAt: number
  finishedAt?: number
  durationMs?: number
}

export function defineVoiceTool<Args>(definition: {
  name: string
  description: string
  parameters: z.ZodMiniType<Args>
  execute(args: Args): Promise<unknown>
}): VoiceTool<Args> {
  const { name, description, parameters, execute } = definition
  const { $schema, ...jsonSchema } = z.toJSONSchema(parameters)
  return {
    name,
    execute,
    realtimeTool: { type: 'function', name, description, parameters: jsonSchema },
    parseArguments: text => parameters.parse(JSON.parse(text)),
  }
}
