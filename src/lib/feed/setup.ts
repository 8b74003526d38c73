/**
 * A project is set up in front of the person: the tool hires the first members, looks through the files and asks a few
 * questions, all as ordinary cards. This runs it, once at a time for each folder, and remembers which cards it made.
 */
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { ignoreFailure } from '../base/async/outcomes'
import { type Fields, listOf, numberOf, recordOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'
import { listProjectNuvroDirs } from '../docs/projectNotes/subjectFolders'
import { readJsonFields } from '../projects/ownFiles'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import { answered, type FeedAnswer, failed, NO_PROJECT, NOT_READY, statusOf } from './answers'
import { safeCardId } from './inputs'
import type { OperationNeeds } from './operation'
import { rememberNewest } from './rememberNewest'
import type { LocalSource } from './source'
import type { ResolveRoot, StreamedCommand } from './tool/commandRunner'
import { errorStatus } from './tool/readLocal'

const SETUP_TIMEOUT_MS = 180_000
const FOLDER_CHECK_MS = 100
const RUN_CARDS_MAX = 50
const RUNS_KEPT = 20

export interface FeedSetupNeeds extends Pick<OperationNeeds, 'tool' | 'now' | 'logTelemetry'> {
  resolveRoot: ResolveRoot
  folderTrust: Pick<FolderTrust, 'noteHired'>
  timeoutMs?: number
}

type Why = 'asked' | 'auto_start' | 'added'

interface Run {
  cards: Set<string>
  steps: number
  endedAt: number | null
}

interface Outcome {
  summary?: Fields
  failure?: 'spawn' | 'timeout' | 'error' | 'no_done' | 'exit'
  status?: number
}

export type FeedSetup = ReturnType<typeof createFeedSetup>

export function createFeedSetup(needs: FeedSetupNeeds) {
  const { tool, resolveRoot, folderTrust, now, logTelemetry, timeoutMs = SETUP_TIMEOUT_MS } = needs
  /** By root, like `runs`. */
  const running = new Map<string, Promise<FeedAnswer>>()
  const runs = new Map<string, Run>()

  return {
    /** Requests during a run share its answer. */
    async run(source: LocalSource, why: Why): Promise<FeedAnswer> {
      const root = await resolveRoot(source.projectPath)
      if (!root) return NO_PROJECT
      const begin = () => noticingHired(folderTrust, root, () => setUp(source, root, why))
      const job = running.get(root) ?? begin().finally(() => running.delete(root))
      running.set(root, job)
      return job
    },

    async status({ projectPath }: LocalSource): Promise<FeedAnswer> {
      const root = await resolveRoot(projectPath)
      if (!root) return NO_PROJECT
      const waiting = await waitingQuestion(root)
      const run = runs.get(root)
      return answered({ running: running.has(root), waiting, run: run ? describe(run) : null })
    },

    /** Passes over the card's question without an answer. */
    async skip(source: LocalSource, cardId: string): Promise<FeedAnswer> {
      const id = safeCardId(cardId)
      if (!id) return failed(400)
      if (!(await tool.ableTo('setup', source))) return NOT_READY
      const answer = await tool.run(source, 'setup', { words: ['skip', id] })
      logTelemetry('feed_setup_skip', { ok: answer.ok, status: statusOf(answer) })
      return answer
    },

    /** Whether the folder is there, waiting for it as long as a setup runs. */
    async folderSoon(root: string, isThere: () => Promise<boolean>): Promise<boolean> {
      while (running.has(root) && !(await isThere())) await wait(FOLDER_CHECK_MS)
      return isThere()
    },
  }

  async function setUp(source: LocalSource, root: string, why: Why): Promise<FeedAnswer> {
    if (!(await tool.ableTo('setup', source))) {
      logTelemetry('feed_setup', { why, ok: false, failure: 'unavailable', ms: 0, steps: 0 })
      return NOT_READY
    }
    const startedAt = now()
    const run: Run = { cards: new Set(), steps: 0, endedAt: null }
    rememberNewest(runs, root, run, RUNS_KEPT)
    const command = await tool.stream(source, 'setup')
    const outcome: Outcome = 'ok' in command ? { failure: 'spawn' } : await follow(command, run, timeoutMs)
    const { summary, failure = null, status = 0 } = outcome
    run.endedAt = now()
    const ms = Math.max(0, run.endedAt - startedAt)
    logTelemetry('feed_setup', { why, ok: !failure, failure, ms, steps: run.steps, ...setupCounts(summary) })
    return summary ? answered(summary) : failed(status)
  }

  function describe({ cards, endedAt }: Run) {
    const endedMsAgo = endedAt === null ? null : Math.max(0, now() - endedAt)
    return { cards: [...cards], running: endedAt === null, endedMsAgo }
  }
}

async function follow(command: StreamedCommand, run: Run, timeoutMs: number): Promise<Outcome> {
  let error: Outcome | undefined
  let timer: NodeJS.Timeout | undefined
  const noteCards = (ids: unknown[]) => {
    for (const id of ids.map(safeCardId)) if (id && run.cards.size < RUN_CARDS_MAX) run.cards.add(id)
  }

  const outcome = await new Promise<Outcome>(settle => {
    timer = setTimeout(settle, timeoutMs, { failure: 'timeout' })
    const exited = command.follow(text => {
      const line = recordOf(jsonOf(text))
      if (line.type === 'step') {
        run.steps++
        noteCards([line.card_id])
      } else if (line.type === 'done') {
        noteCards(listOf(line.cards))
        settle({ summary: line })
      } else if (line.type === 'error' || line.ok === false) {
        error = { failure: 'error', status: errorStatus(line) ?? 0 }
      }
    })
    void exited.then(exit =>
      settle(error ?? { failure: exit === 'spawn' ? exit : exit === 0 ? 'no_done' : 'exit' }),
    )
  })
  clearTimeout(timer)
  // The folder stays claimed until the command has gone: a plain start may follow, and mustn't run beside it.
  if (outcome.failure === 'timeout') await command.end()
  return outcome
}

/** Members hired by `work` are the tool's choice, and didn't come with the folder. */
export async function noticingHired<Answer>(
  { noteHired }: Pick<FolderTrust, 'noteHired'>,
  root: string,
  work: () => Promise<Answer>,
): Promise<Answer> {
  const before = await listProjectNuvroDirs(root, 'team')
  const answer = await work()
  const hired = (await listProjectNuvroDirs(root, 'team')).filter(slug => !before.includes(slug))
  // If it fails, the person is only asked later.
  if (hired.length > 0) await ignoreFailure(() => noteHired(root, hired))
  return answer
}

async function waitingQuestion(root: string): Promise<string | null> {
  const { asks } = await readJsonFields(join(root, '.nuvro/state/feed/setup.json'))
  const ask = listOf(asks)
    .map(recordOf)
    .find(({ status }) => status === 'waiting')
  return safeCardId(ask?.card_id) || null
}

function setupCounts(summary: Fields = {}) {
  const count = (value: unknown) =>
    Array.isArray(value) ? value.length : Math.max(0, Math.floor(numberOf(value) ?? 0))
  const [read, asks] = [recordOf(summary.read), recordOf(summary.asks)]
  return {
    newProject: summary.new_project === true,
    joined: count(summary.joined),
    team: count(summary.team),
    cards: count(summary.cards),
    files: count(read.files),
    findings: count(read.findings),
    readMs: count(read.took_ms),
    asks: count(asks.total),
    asksLeft: count(asks.left),
  }
}
