import { jsonOf } from './json'

/** The JSON in a model's reply, which may have a fence around it, or prose; null when there is none. */
export function extractExperienceJson(reply: string): unknown {
  const fenced = /```(?:json)?(.*?)```/is.exec(reply)?.[1]
  const [start, end] = [reply.indexOf('{'), reply.lastIndexOf('}')]
  return jsonOf(reply) || jsonOf(fenced ?? '') || jsonOf(start < 0 ? '' : reply.slice(start, end + 1)) || null
}
