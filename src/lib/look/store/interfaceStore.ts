/**
 * Stores the application's look: a small file that people edit by hand, and that the settings and agents change through
 * this store. Every window shows each change, and the last ten looks can be restored.
 */
import { copyFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { InterfacePayload, InterfaceRejection, InterfaceSetAnswer, Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { watchFile } from '../../base/files/watchFile'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { isEngineFamily } from '../engineFamily'
import { interfacePayload } from '../interfacePayload'
import { mergeInterface } from '../mergeInterface'
import { normalizeInterface } from '../normalizeInterface'
import { type InterfaceSpec, type Look, registry } from '../registry'
import { changedPaths } from './changedPaths'
import { readWithin, writeOwnFile } from './interfaceFiles'

const KEPT_LOOKS = 10

export interface InterfaceStoreNeeds {
  file: string
  /** Sends the look to every window. */
  broadcast: (payload: InterfacePayload) => void
  telemetry: LogTelemetry
}

type Source = 'file' | 'settings' | 'tool'

export interface SetOptions {
  /** Changes only the look of chats on this engine family. */
  engine?: string
  source?: Source
  /** What the caller has rejected already, to be reported with the rest. */
  rejected?: InterfaceRejection[]
}

export interface ResetOptions {
  engine?: string
  to?: string
  source?: Source
}

export type InterfaceStore = ReturnType<typeof createInterfaceStore>

export function createInterfaceStore({ file, broadcast, telemetry }: InterfaceStoreNeeds) {
  const historyFile = join(dirname(file), 'interface.history.json')
  let spec: InterfaceSpec = {}
  let history: InterfaceSpec[] = []
  let rejected: InterfaceRejection[] = []
  /** The hash of the file as last read or written, so that our own writes aren't taken for edits. */
  let knownHash: string | undefined
  /** The file's content is invalid. The person may still repair it. */
  let isUnreadable = false
  let firstLoad: Promise<void> | undefined
  let endWatch = () => {}
  let isStopped = false

  const queue = createKeyedQueue()
  const inTurn = <Value>(operation: () => Promise<Value>) => queue(file, () => load().then(operation))

  /** Reads the file first, so that no change overwrites an edit that the watch hasn't reported yet. */
  const change = <Value>(operation: () => Promise<Value>): Promise<Value> =>
    inTurn(() => reload().then(operation))

  const load = () => {
    firstLoad ??= reload({ isFirst: true }).then(readHistory)
    return firstLoad
  }

  async function readHistory(): Promise<void> {
    try {
      const { text } = await readWithin(historyFile, (KEPT_LOOKS + 1) * registry.maxBytes)
      const looks: unknown[] = JSON.parse(text)
      history = looks.slice(-KEPT_LOOKS).map(look => normalizeInterface(look).spec)
    } catch {
      // Without a history, only undoing is impossible.
    }
  }

  /** Applies edits of the file by others. Never writes: unusable parts stay in the person's file. */
  async function reload({ isFirst = false } = {}): Promise<void> {
    try {
      const { hash, text, isOversized } = await readWithin(file, registry.maxBytes)
      if (hash === knownHash) return
      knownHash = hash
      if (isOversized) throw new Error('Interface exceeds 32 KB')
      const read = normalizeInterface(hash === undefined ? {} : JSON.parse(text))
      isUnreadable = false
      const hasChanged = !isDeepStrictEqual(read.spec, spec)
      const hasNews = hasChanged || !isDeepStrictEqual(read.rejected, rejected)
      if (hasChanged && !isFirst) await remember()
      spec = read.spec
      if (hasNews && !isFirst) report('file', undefined, read.rejected)
      else rejected = read.rejected
    } catch (error) {
      isUnreadable = true
      const reason = error instanceof SyntaxError ? 'Invalid JSON' : (error as Error).message
      if (isFirst) rejected = [{ path: '', reason }]
      else report('file', undefined, [{ path: '', reason }])
    }
  }

  async function remember(): Promise<void> {
    await keepHistory([...history, spec].slice(-KEPT_LOOKS))
  }

  async function keepHistory(looks: InterfaceSpec[]): Promise<void> {
    await writeOwnFile(historyFile, JSON.stringify(looks))
    history = looks
  }

  async function write(look: InterfaceSpec): Promise<void> {
    if (isUnreadable) await copyFile(file, `${file}.unreadable-${Date.now()}`)
    isUnreadable = false
    knownHash = await writeOwnFile(file, `${JSON.stringify(look, null, 2)}\n`)
    spec = look
  }

  async function save(
    look: InterfaceSpec,
    source: Source,
    engine?: string,
    refused: InterfaceRejection[] = [],
  ) {
    const hasChanged = !isDeepStrictEqual(look, spec)
    if (hasChanged) {
      await remember()
      await write(look)
    }
    if (hasChanged || refused.length > 0) report(source, engine, refused)
  }

  function report(source: Source, engine: string | undefined, refused: InterfaceRejection[]): void {
    rejected = refused
    const look: Look = isEngineFamily(engine) ? (spec.engines?.[engine] ?? {}) : spec
    telemetry('interface_changed', {
      source,
      scope: engine ? 'engine' : 'all',
      colorCount: Object.keys(look.colors ?? {}).length,
      partCount: Object.keys(look.parts ?? {}).length,
      rejectedCount: refused.length,
      hasFont: Boolean(look.font),
      hasCorner: Boolean(look.corner),
    })
    broadcast(payload())
  }

  const payload = () => interfacePayload(spec, { canUndo: history.length > 0, rejected })

  async function undo(source: Source): Promise<Outcome<InterfacePayload>> {
    const previous = history.at(-1)
    if (!previous) return refuse('Nothing to undo')
    await write(previous)
    await keepHistory(history.slice(0, -1))
    report(source, undefined, [])
    return { ok: true, ...payload() }
  }

  return {
    file,

    async get(): Promise<InterfacePayload> {
      await load()
      return payload()
    },

    /** Applies a patch to the look. Invalid parts are rejected by name, and the rest applies. */
    set: (patch: unknown, { engine, source = 'settings', rejected: refusedBefore = [] }: SetOptions = {}) =>
      change(async (): Promise<InterfaceSetAnswer> => {
        const before = spec
        const merged = mergeInterface(spec, patch, { engine })
        const refused = [...refusedBefore, ...merged.rejected]
        await save(merged.spec, source, engine, refused)
        return {
          ok: true,
          ...payload(),
          rejected: refused,
          ...changedPaths({ before, after: spec, patch, engine, rejected: refused }),
        }
      }),

    /** Returns to the default look, or to the one before the last change. */
    reset: ({ engine, to = 'default', source = 'settings' }: ResetOptions = {}) =>
      change(async (): Promise<Outcome<InterfacePayload>> => {
        if (to !== 'default' && to !== 'previous') return refuse('Expected default|previous')
        if (engine !== undefined && !isEngineFamily(engine)) return refuse('Unknown engine family')
        if (to === 'previous') {
          return engine ? refuse('Undo restores the last change of any scope. Omit engine.') : undo(source)
        }
        const look = engine ? mergeInterface(spec, { engines: { [engine]: null } }).spec : {}
        await save(look, source, engine)
        return { ok: true, ...payload() }
      }),

    /** From now on, edits of the file show at once. */
    async start(): Promise<void> {
      await load()
      if (isStopped) return
      endWatch = watchFile(file, () => void inTurn(() => reload()))
      await inTurn(() => reload())
    },

    stop(): void {
      isStopped = true
      endWatch()
    },
  }
}
