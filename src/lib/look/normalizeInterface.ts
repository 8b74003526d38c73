/**
 * Keeps the valid parts of a supposed look, and explains what is wrong with the rest. Looks come from people's editors
 * and from agents, so each rejection names the field and its possible values.
 */
import type { InterfaceRejection } from '../../types'
import { isRecord } from '../base/json/json'
import { isEngineFamily } from './engineFamily'
import { keepReadable } from './keepReadable'
import { colorNames, type InterfaceSpec, registry, themes } from './registry'

export interface NormalizedInterface {
  spec: InterfaceSpec
  rejected: InterfaceRejection[]
}

export type Reject = (path: string, reason: string) => void

export function normalizeInterface(input: unknown): NormalizedInterface {
  const rejected: InterfaceRejection[] = []
  const reject: Reject = (path, reason) => void rejected.push({ path, reason })

  const tooMuch = sizeFault(input)
  if (tooMuch) return { spec: {}, rejected: [{ path: '', reason: tooMuch }] }

  const { version, engines, ...fields } = (readSpec(input, '', reject) ?? {}) as InterfaceSpec
  const base = keepReadable(fields, {}, '', reject)
  const overlays = Object.entries(engines ?? {})
    .map(([family, overlay]) => [family, keepReadable(overlay, base, `engines.${family}.`, reject)] as const)
    .filter(([, overlay]) => Object.keys(overlay).length > 0)

  const spec: InterfaceSpec = { ...base }
  if (overlays.length > 0) spec.engines = Object.fromEntries(overlays)
  return { spec: version || Object.keys(spec).length > 0 ? { version: 1, ...spec } : {}, rejected }
}

function sizeFault(input: unknown): string | undefined {
  try {
    const text = JSON.stringify(input)
    const fits = text !== undefined && new TextEncoder().encode(text).length <= registry.maxBytes
    return fits ? undefined : 'Interface exceeds 32 KB'
  } catch {
    return 'Expected a JSON object'
  }
}

/** Returns the valid part of a value, or undefined. */
type Reader = (value: unknown, path: string, reject: Reject) => unknown

const valueThat =
  (accepts: (value: unknown) => boolean, reason: string): Reader =>
  (value, path, reject) =>
    accepts(value) ? value : reject(path, reason)

const oneOf = (options: readonly string[]): Reader =>
  valueThat(value => (options as readonly unknown[]).includes(value), `Expected ${options.join('|')}`)

/** A record with a separate reader for each key. Undefined if no entry is valid. */
const recordReader =
  (reason: string, readerOf: (key: string) => Reader | undefined, unknownKey: string): Reader =>
  (value, path, reject) => {
    if (!isRecord(value)) return reject(path, reason)
    const entries = Object.entries(value).flatMap(([key, entry]) => {
      const entryPath = path ? `${path}.${key}` : key
      const read = readerOf(key) ?? ((_value, at) => reject(at, unknownKey))
      const sound = read(entry, entryPath, reject)
      return sound === undefined ? [] : [[key, sound]]
    })
    return entries.length > 0 ? Object.fromEntries(entries) : undefined
  }

const entryOf =
  <Value>(table: Record<string, Value>) =>
  (key: string): Value | undefined =>
    Object.hasOwn(table, key) ? table[key] : undefined

const readColor: Reader = (value, path, reject) => {
  const digits = typeof value === 'string' && /^#([\da-f]{3}|[\da-f]{6})$/i.exec(value)?.[1]?.toLowerCase()
  if (!digits) return reject(path, 'Expected #rgb or #rrggbb')
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`
}

const readPart = (options: (typeof registry.parts)[string]) =>
  recordReader(
    'Expected options',
    option => {
      const known = entryOf(options)(option)
      return known && oneOf(known.options)
    },
    'Unknown option',
  )

const lookFields: Record<string, Reader> = {
  name: valueThat(
    value => typeof value === 'string' && value.length <= 40 && !/[\0-\x1f\x7f<>]/.test(value),
    'Expected plain text up to 40 characters',
  ),
  base: oneOf(themes),
  font: oneOf(Object.keys(registry.fonts)),
  corner: oneOf(Object.keys(registry.corners)),
  colors: recordReader(
    'Expected color map',
    name => ((colorNames as readonly string[]).includes(name) ? readColor : undefined),
    'Unknown color',
  ),
  parts: recordReader(
    'Expected parts map',
    id => {
      const options = entryOf(registry.parts)(id)
      return options && readPart(options)
    },
    'Unknown part',
  ),
}

const readOverlay = recordReader('Expected an object', entryOf(lookFields), 'Unknown key')

const specFields: Record<string, Reader> = {
  ...lookFields,
  version: valueThat(value => value === 1, 'Expected version 1'),
  engines: recordReader(
    'Expected engine map',
    family => (isEngineFamily(family) ? readOverlay : undefined),
    'Unknown engine family',
  ),
}

const readSpec = recordReader('Expected an object', entryOf(specFields), 'Unknown key')
