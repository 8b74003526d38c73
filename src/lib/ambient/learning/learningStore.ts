/**
 * What the person teaches ambient mode: the things it did, their taps on them, and the lines it missed. Nothing is held
 * in memory, and one operation runs at a time.
 */
import { randomInt } from 'node:crypto'
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AmbientOutcomeItem, AmbientReview, AmbientTap } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { readJsonStrict, writeJsonAtomic } from '../../base/files/strictJson'
import { type Fields, listOf, numberOf, textOf, trimmedTextOf } from '../../base/json/fields'
import type { NewOutcomeItem } from '../service/contract'
import { replayBar, settledBar } from './bar'
import { isDayKey, listDays, readJsonl } from './dayFiles'
import { type AmbientLearningState, keptWakeWords, readLearningState } from './learningState'

const TAPS: readonly AmbientTap[] = ['Used', 'Not used', 'Wrong']
const LONGEST_LINE = 1000

type StoredItem = Omit<AmbientOutcomeItem, 'tap'>

interface OutcomeRow {
  id: string
  kind: string
  tap: AmbientTap
}

export type AmbientLearning = ReturnType<typeof createAmbientLearning>

/** `whoIsIn` names the signed-in person, as `accountOwner` does. */
export function createAmbientLearning(root: string, whoIsIn = async () => '') {
  const labelsFile = join(root, 'labels.jsonl')
  const stateFile = join(root, 'learning.json')
  const itemsFile = (date: string) => join(root, date, 'items.jsonl')
  const outcomesFile = (date: string) => join(root, date, 'outcomes.jsonl')
  const queue = createKeyedQueue()
  const inTurn =
    <Args extends unknown[], Value>(operation: (...args: Args) => Promise<Value>) =>
    (...args: Args) =>
      queue(root, () => operation(...args))

  const state = () => readLearningState(stateFile)

  async function changeState(changes: Partial<AmbientLearningState>): Promise<AmbientLearningState> {
    // An unreadable file isn't empty: the wake words and the bar would be lost.
    const read = await readJsonStrict(stateFile)
    if (!read.ok && !read.corrupt) throw new Error(read.error)
    if (!read.ok) await copyFile(stateFile, `${stateFile}.unreadable-${Date.now()}`)
    const changed = { ...(await state()), ...changes }
    await writeJsonAtomic(stateFile, changed)
    return changed
  }

  async function itemsFor(date: string): Promise<AmbientOutcomeItem[]> {
    if (!isDayKey(date)) return []
    const items = new Map((await readJsonl<StoredItem>(itemsFile(date))).map(item => [item.id, item]))
    const taps = new Map((await readJsonl<OutcomeRow>(outcomesFile(date))).map(row => [row.id, row.tap]))
    return [...items.values()].map(item => ({ ...item, tap: taps.get(item.id) ?? null }))
  }

  async function register(date: string, item: NewOutcomeItem): Promise<StoredItem> {
    const { id, kind, sessionAt, at, heardAt } = item
    if (!isDayKey(date) || !id || !sessionAt) throw new Error('ambient item needs a date, id, and session')
    const stored: StoredItem = {
      ...{ id, kind, sessionAt },
      line: cutLine(item.line),
      previous_lines: listOf(item.previous_lines).slice(-2).map(cutLine),
      probability: numberOf(item.probability),
      label: textOf(item.label).slice(0, 500),
      at: at || new Date().toISOString(),
      heard_at: heardAt || at || null,
    }
    const known = await readJsonl<StoredItem>(itemsFile(date))
    if (!known.some(other => other.id === id)) await appendJsonLines(itemsFile(date), [stored])
    return stored
  }

  async function recordTap(date: string, id: string, value: string) {
    const tap = TAPS.find(known => known === value)
    if (!isDayKey(date) || !tap) throw new Error('invalid ambient outcome')
    const item = (await itemsFor(date)).find(other => other.id === id)
    if (!item) throw new Error('ambient item not found')
    const before = await state()
    if (item.tap === tap) return { item, learning: before }

    const { kind, line, previous_lines, probability } = item
    const [heard_at, at] = [item.heard_at ?? item.at ?? null, new Date().toISOString()]
    const row = { id, kind, line, previous_lines, probability, tap, heard_at, at }
    await appendJsonLines(outcomesFile(date), [row])
    await appendJsonLines(labelsFile, [{ ...row, to_me: labelOf(tap, kind), owner: await whoIsIn() }])

    const replayed = replayBar(await tapsOnAutoActions())
    const tuned = before.bar - before.feedbackBar
    const learning = await changeState({ ...replayed, bar: settledBar(replayed.feedbackBar + tuned) })
    if (learning.bar !== before.bar) {
      const change = { at, id, from: before.bar, to: learning.bar, reason: reasonOf(item.tap, tap) }
      await appendJsonLines(join(root, 'learning.jsonl'), [change])
    }
    return { item: { ...item, tap }, learning }
  }

  /** The last tap on each action, in the order in which they were given. */
  async function tapsOnAutoActions(): Promise<Iterable<AmbientTap>> {
    const taps = new Map<string, AmbientTap>()
    for (const date of await listDays(root))
      for (const { id, kind, tap } of await readJsonl<OutcomeRow>(outcomesFile(date))) {
        if (kind !== 'auto-action' || !id) continue
        taps.delete(id)
        taps.set(id, tap)
      }
    return taps.values()
  }

  async function missed(date: string, sessionAt: string, text?: unknown, previousLines?: unknown) {
    if (!isDayKey(date) || !sessionAt) throw new Error('ambient session required')
    const id = `missed-${Date.now()}-${randomInt(36 ** 6).toString(36)}`
    const line = cutLine(trimmedTextOf(text))
    const previous_lines = listOf(previousLines).map(trimmedTextOf).filter(Boolean).slice(-2).map(cutLine)
    const [miss, at] = [{ id, kind: 'missed', sessionAt, line, previous_lines }, new Date().toISOString()]
    await appendJsonLines(outcomesFile(date), [{ ...miss, tap: 'You missed one', at }])
    if (line) await appendJsonLines(labelsFile, [{ ...miss, to_me: true, at, owner: await whoIsIn() }])
    return { id, line }
  }

  /** Only what this person has marked, as the judge is asked with their sign-in. */
  async function labels(): Promise<Fields[]> {
    const [person, rows] = await Promise.all([whoIsIn(), readJsonl<Fields>(labelsFile)])
    return rows.filter(({ owner }) => !owner || owner === person)
  }

  /** The newest session that has an item without a tap. */
  async function pendingReview(excludedSessionAt?: string): Promise<AmbientReview | null> {
    for (const date of (await listDays(root)).reverse()) {
      const items = await itemsFor(date)
      const open = items.filter(item => !item.tap && item.sessionAt !== excludedSessionAt)
      const sessionAt = open.map(item => textOf(item.sessionAt)).sort()[open.length - 1]
      if (sessionAt) return { date, sessionAt, items: items.filter(item => item.sessionAt === sessionAt) }
    }
    return null
  }

  return {
    state: inTurn(state),
    bar: inTurn(async () => (await state()).bar),
    itemsFor: inTurn(itemsFor),
    register: inTurn(register),
    tap: inTurn(recordTap),
    missed: inTurn(missed),
    labels: inTurn(labels),
    pendingReview: inTurn(pendingReview),
    /** Leaves `feedbackBar`, so that later taps keep the difference. */
    applyDaily: inTurn(({ bar, wordingId }: Pick<AmbientLearningState, 'bar' | 'wordingId'>) =>
      changeState({ bar: settledBar(bar), wordingId }),
    ),
    setWakeWords: inTurn((words: unknown) =>
      Array.isArray(words) ? changeState({ wakeWords: keptWakeWords(words) }) : state(),
    ),
  }
}

const cutLine = (line: unknown) => textOf(line).slice(0, LONGEST_LINE)

/** A wrong or useless answer or job doesn't tell whether the person was talking to us. */
const labelOf = (tap: AmbientTap, kind: string) =>
  tap === 'Used' ? true : tap === 'Wrong' && kind === 'auto-action' ? false : null

function reasonOf(earlier: AmbientTap | null, tap: AmbientTap): string {
  if (earlier) return `Changed ${earlier} to ${tap} on auto-action`
  return tap === 'Wrong' ? 'Wrong auto-action' : '10 consecutive Used auto-actions'
}
