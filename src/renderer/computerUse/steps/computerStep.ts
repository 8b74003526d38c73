/** A step on the screen, as the chat learns of it: from the tool's input first, from its result afterwards. */
import { type Fields, finiteNumber, recordOf, textOf, trimmedTextOf } from '../../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import type { ComputerStep } from '../../../types'

export interface StepResult extends Pick<ComputerStep, 'ok' | 'frontmostApp' | 'refused' | 'error'> {
  /** A data address. */
  shot?: string
}

const MAX_TYPED_CHARS = 200
const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']

export function computerStepFromInput(raw: unknown): ComputerStep {
  const input = recordOf(raw)
  const number = (name: string) => finiteNumber(input[name]) ?? undefined
  return given({
    action: bounded(input.action, 40)?.toLowerCase() ?? 'screenshot',
    x: number('x'),
    y: number('y'),
    text: textOf(input.text).slice(0, MAX_TYPED_CHARS) || undefined,
    keys: bounded(input.keys, 60),
    direction: bounded(input.direction, 10),
    amount: number('amount'),
    app: bounded(input.app, 80),
    seconds: number('seconds'),
  })
}

export function parseComputerResult(content: unknown): StepResult {
  if (Array.isArray(content)) return content.map(recordOf).reduce(addBlock, {})
  if (isRecord(content)) return resultOf(content)
  const text = trimmedTextOf(content)
  const json = jsonOf(text)
  if (isRecord(json)) return resultOf(json)

  // The backend cuts long results short.
  const quoted = (name: string) =>
    new RegExp(`"${name}"\\s*:\\s*"((?:[^"\\\\]|\\\\.){1,300})"`).exec(text)?.[1]
  return resultOf({
    ok: jsonOf(/"ok"\s*:\s*(true|false)/.exec(text)?.[1] ?? ''),
    frontmost_app: quoted('frontmost_app'),
    refused: quoted('refused'),
    error: quoted('error') ?? (text.startsWith('{') ? '' : text),
  })
}

function addBlock(known: StepResult, block: Fields): StepResult {
  if (block.type === 'image') return given({ ...known, shot: shotOf(block.source ?? block) ?? known.shot })
  if (typeof block.text !== 'string') return known
  const parsed = parseComputerResult(block.text)
  return given({ ...parsed, shot: known.shot ?? parsed.shot })
}

const resultOf = ({ ok, frontmost_app, refused, error, screenshot }: Fields): StepResult =>
  given({
    ok: typeof ok === 'boolean' ? ok : undefined,
    frontmostApp: bounded(frontmost_app, 80),
    refused: bounded(refused, 40),
    error: bounded(error, 300),
    shot: shotOf(screenshot),
  })

function shotOf(source: unknown): string | undefined {
  const { data, media_type } = recordOf(source)
  const type = trimmedTextOf(media_type).toLowerCase() || 'image/png'
  const text = trimmedTextOf(data)
  if (!IMAGE_TYPES.includes(type)) return
  if (text.startsWith('data:image/')) return text
  if (/^[\w+/=\s]+$/.test(text.slice(0, 200))) return `data:${type};base64,${text.replace(/\s/g, '')}`
}

const bounded = (value: unknown, most: number) => trimmedTextOf(value).slice(0, most) || undefined

const given = <Value extends object>(fields: Value): Value =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Value
