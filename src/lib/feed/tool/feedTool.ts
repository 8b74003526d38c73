/** A local project's feed, as commands of the tool. */
import { setTimeout as wait } from 'node:timers/promises'
import { createSingleFlights } from '../../base/async/singleFlight'
import { isRecent, MINUTE_MS } from '../../base/durations'
import type { ProcessCapture } from '../../base/process/runProcessCapture'
import { startsEngines } from '../../productCli/startsEngines'
import { type FeedAnswer, type FeedFailure, NOT_READY, NOT_TRUSTED } from '../answers'
import type { KeyedSource, LocalSource } from '../source'
import { type FeedAbilities, NO_ABILITIES, readAbilities } from './abilities'
import type { CommandRunner, StreamedCommand } from './commandRunner'
import { readLocal } from './readLocal'

const BUSY_RETRY_MS = [150, 400, 900]
const STREAM_PROBE_TTL_MS = 10 * MINUTE_MS

export interface Command {
  /** False and empty flags are left out. */
  flags?: (string | false)[]
  words?: string[]
}

export interface FeedToolNeeds extends CommandRunner {
  /** Asks the person when team files came with the folder. */
  mayTeamWork: (projectPath: string) => Promise<boolean>
  now: () => number
  sleep?: (ms: number) => Promise<unknown>
}

export type FeedTool = ReturnType<typeof createFeedTool>

export function createFeedTool(needs: FeedToolNeeds) {
  const { runCli, spawnCli, mayTeamWork, now, sleep = wait } = needs
  const probed = new Map<string, { abilities: FeedAbilities; at: number }>()
  const probing = createSingleFlights<FeedAbilities>()

  /** Never retried: it may have changed something. */
  async function run(source: LocalSource, sub: string, command?: Command): Promise<FeedAnswer> {
    const args = commandLine(sub, command)
    if (startsEngines(args) && !(await mayTeamWork(source.projectPath))) return NOT_TRUSTED
    return runCli(source.projectPath, args).then(readLocal, () => NOT_READY)
  }

  async function abilities({ projectPath }: LocalSource): Promise<FeedAbilities> {
    const kept = probed.get(projectPath)
    if (kept && isRecent(kept.at, STREAM_PROBE_TTL_MS, now())) return kept.abilities
    return probing(projectPath, () => probe(projectPath))
  }

  /** Null for a business computer, and for a tool that lacks the ability. */
  const ableTo = async (ability: keyof FeedAbilities, source: KeyedSource) =>
    source.kind === 'local' && (await abilities(source))[ability] ? source : null

  return {
    run,
    abilities,
    ableTo,

    /** For commands that change nothing: waits for a busy database. */
    read: (source: LocalSource, sub: string, command?: Command): Promise<FeedAnswer> =>
      runPatiently(source.projectPath, commandLine(sub, command)).then(readLocal, () => NOT_READY),

    async runIfAble(source: KeyedSource, sub: keyof FeedAbilities, command?: Command): Promise<FeedAnswer> {
      const able = await ableTo(sub, source)
      return able ? run(able, sub, command) : NOT_READY
    },

    async stream(
      source: LocalSource,
      sub: string,
      { flags = [], words }: Command = {},
    ): Promise<StreamedCommand | FeedFailure> {
      if (!(await mayTeamWork(source.projectPath))) return NOT_TRUSTED
      const args = commandLine(sub, { flags: [...flags, '--stream'], words })
      return (await spawnCli(source.projectPath, args)) ?? NOT_READY
    },
  }

  async function probe(projectPath: string): Promise<FeedAbilities> {
    let found = NO_ABILITIES
    try {
      const help = await runPatiently(projectPath, ['feed', 'talk', '--help'])
      // No help, or a busy tool, says nothing about abilities: ask again.
      if (!help || isBusy(help)) return NO_ABILITIES
      found = readAbilities(`${help.stdout}\n${help.stderr}`)
    } catch {
      // A tool that can't be run can do nothing.
    }
    probed.set(projectPath, { abilities: found, at: now() })
    return found
  }

  async function runPatiently(projectPath: string, args: string[]) {
    let capture = await runCli(projectPath, args)
    for (const ms of BUSY_RETRY_MS) {
      if (!isBusy(capture)) break
      await sleep(ms)
      capture = await runCli(projectPath, args)
    }
    return capture
  }
}

/** After `--` nothing is read as a flag, whatever a person wrote. */
const commandLine = (sub: string, { flags = [], words = [] }: Command = {}): string[] => [
  'feed',
  sub,
  ...flags.filter((flag): flag is string => Boolean(flag)),
  '--json',
  ...(words.length > 0 ? ['--', ...words] : []),
]

function isBusy(capture: ProcessCapture | null): boolean {
  if (!capture || capture.ok) return false
  const answer = readLocal(capture)
  return !answer.ok && answer.busy === true
}
