/** The person's actions on an existing campaign: run, test, answer, pause and end it. */
import type { CampaignAnswer } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { messageOf } from '../../base/errors'
import { trimmedTextOf } from '../../base/json/fields'
import type { CampaignIndex, IndexEntry } from './campaignIndex'
import type { CampaignProcesses } from './campaignProcesses'
import { asWords, type CampaignTool, TEST_TIMEOUT_MS } from './campaignTool'
import { DEFAULT_ENGINE, engineOf } from './engines'
import { logFileOf, markRunStart } from './runLog'
import { isRunning, readingOf } from './words'

export interface SteeringNeeds {
  tool: CampaignTool
  index: CampaignIndex
  processes: Pick<CampaignProcesses, 'spawnRun' | 'isAlive' | 'killRun'>
  logDir: string
}

/** The number of steps in one run. */
const MAX_STEPS = 6
const INTERRUPTED = 'interrupted: its run ended without finishing; cleared by the person'

export function createSteering({ tool, index, processes, logDir }: SteeringNeeds) {
  /**
   * Queued by campaign: two presses never start two paid runs, and a pause never misses a run that is just starting.
   */
  const inTurn = createKeyedQueue()

  async function run(
    id: string,
    wantedEngine: string,
    wantsShifts?: boolean,
  ): Promise<CampaignAnswer<'run'>> {
    const entry = await index.find(id)
    if (await processes.isAlive(entry)) return { already: true }
    const cli = await tool.resolveCli()
    const engine = engineOf(wantedEngine) ?? engineOf(entry.engine) ?? DEFAULT_ENGINE
    const shifts = wantsShifts ?? entry.shifts === true
    const args = ['campaign', 'run', id, '--parallel', '1', '--max-steps', `${MAX_STEPS}`, '--runner', engine]
    if (shifts) args.push('--work', '50m', '--break', '10m')
    const logFile = logFileOf(logDir, id)
    await markRunStart(logFile)
    const started = await processes.spawnRun(cli, entry.folder, args, logFile)
    try {
      await index.update(id, () => ({ ...started, engine, shifts }))
    } catch (error) {
      // An unrecorded run would spend money, and nobody could see or stop it.
      void processes.killRun(started.pid)
      throw error
    }
    return {}
  }

  async function control(id: string, verb: string): Promise<CampaignAnswer<'control'>> {
    if (!['pause', 'resume', 'stop', 'clear'].includes(verb)) throw new Error('Unknown control.')
    const entry = await index.find(id)
    const isAlive = await processes.isAlive(entry)
    if (verb === 'clear') {
      if (isAlive)
        throw new Error('This app is still running the campaign. Pause it before clearing a mission.')
      return { cleared: await endStuckMissions(entry) }
    }
    if (isAlive && verb !== 'resume') void processes.killRun(entry.pid!)
    await tool.campaign(entry.folder, [verb, id], { person: true })
    return {}
  }

  async function endStuckMissions(entry: IndexEntry): Promise<number> {
    const stuck = (await tool.show(entry)).known.missions.filter(isRunning)
    /** `fault` blames the setup, not the work. Older tools don't know this outcome. */
    let outcome = 'fault'
    for (const mission of stuck) {
      // If the cost is unknown, the mission may have used its whole estimate.
      const cost_usd = mission.cost_usd ?? mission.estimate_usd ?? 0
      const end = () => {
        const data = JSON.stringify({ mission_id: mission.id, outcome, reason: INTERRUPTED, cost_usd })
        return tool.campaign(entry.folder, ['event', entry.id, 'mission_ended', '--data', data], {
          person: true,
        })
      }
      await end().catch(error => {
        if (outcome !== 'fault' || !/\bbad_outcome\b/.test(messageOf(error))) throw error
        outcome = 'failed'
        return end()
      })
    }
    return stuck.length
  }

  return {
    run: (id: string, engine: string, shifts?: boolean) => inTurn(id, () => run(id, engine, shifts)),
    control: (id: string, verb: string) => inTurn(id, () => control(id, verb)),

    async judgeNow(id: string): Promise<CampaignAnswer<'judge'>> {
      const options = { timeoutMs: TEST_TIMEOUT_MS, otherwise: 'The test did not run.' }
      const answer = await tool.campaign((await index.find(id)).folder, ['judge', id], options)
      return readingOf(answer.reading ?? answer.judge)
    },

    async answer(id: string, askId: string, words: unknown): Promise<void> {
      const { folder } = await index.find(id)
      const text = trimmedTextOf(words).slice(0, 1000)
      if (!text || !/^[a-z0-9-]{1,40}$/i.test(askId)) throw new Error('Say your answer first.')
      await tool.campaign(folder, ['answer', id, asWords(askId), asWords(text)], { person: true })
    },
  }
}
