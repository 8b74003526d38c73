/** Tells how a project's team does: the loop's pulse, the day's counts, and everybody at a glance. */
import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import type { Fields } from '../../lib/base/json/fields'
import { GM_SNAPSHOT_SCHEMA, readGmSnapshot } from '../../lib/teamHub/activity/gmSnapshot'
import { readTeamLoopPulse } from '../../lib/teamHub/activity/loopPulse'
import { readTeamScoreboard, TEAM_SCOREBOARD_SCHEMA } from '../../lib/teamHub/activity/scoreboard'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { GmSnapshot, TeamScoreboard } from '../../types'
import type { InProject } from './projectRequest'

export interface TeamActivityNeeds {
  bridge: MainBridge
  inProject: InProject
  home: string
  logTelemetry: LogTelemetry
}

const NO_SCOREBOARD: TeamScoreboard = {
  schema: TEAM_SCOREBOARD_SCHEMA,
  day: '',
  generatedAt: '',
  ticks: 0,
  completed: 0,
  failed: 0,
  accepted: 0,
  scanCapped: false,
  members: [],
}

const NO_SNAPSHOT: GmSnapshot = {
  schema: GM_SNAPSHOT_SCHEMA,
  roster: [],
  feed: [],
  scoreboard: null,
  empty: true,
}

export function teamActivityFeature({ bridge, inProject, home, logTelemetry }: TeamActivityNeeds): void {
  async function logged<Value>(kind: string, read: () => Promise<Value>, countsOf: (value: Value) => Fields) {
    const startedAt = Date.now()
    const log = (fields: Fields) => logTelemetry(kind, { ...fields, durationMs: Date.now() - startedAt })
    try {
      const value = await read()
      log({ ok: true, ...countsOf(value) })
      return value
    } catch (error) {
      log({ ok: false, error: messageOf(error).slice(0, 200) })
      throw error
    }
  }

  bridge.handle('getTeamLoopPulse', (projectPath, message) =>
    inProject({ projectPath }, message, {}, root => readTeamLoopPulse(root, { home })),
  )

  bridge.handle('getTeamScoreboard', (payload, message) =>
    inProject(payload, message, { empty: NO_SCOREBOARD }, root =>
      logged('team_scoreboard_snapshot', () => readTeamScoreboard(root), scoreboardCounts),
    ),
  )

  bridge.handle('getGmSnapshot', (payload, message) =>
    inProject(payload, message, { empty: NO_SNAPSHOT }, root =>
      logged('gm_open', () => readGmSnapshot(root), snapshotCounts),
    ),
  )
}

const scoreboardCounts = ({ ticks, completed, failed, accepted, scanCapped }: TeamScoreboard) => ({
  ticks,
  completed,
  failed,
  accepted,
  scanCapped,
})

const snapshotCounts = ({ roster, feed, scoreboard, empty }: GmSnapshot) => ({
  roster: roster.length,
  feed: feed.length,
  ticks: scoreboard?.ticks ?? 0,
  empty,
})
