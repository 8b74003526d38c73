/** Keeps the Commander's record of what it supervises, from which the loop learns when a next goal is due. */
import { basename } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import type { Fields } from '../../lib/base/json/fields'
import { readJsonStrict } from '../../lib/projects/ownFiles'
import {
  normalizeTeamCommanderSupervisorPayload,
  teamCommanderSupervisorPath,
} from '../../lib/teamHub/loop/commanderSupervisor'
import type { LoopFiles } from '../../lib/teamHub/loop/control/loopFiles'
import type { InProject } from './projectRequest'

export interface CommanderSupervisorNeeds {
  bridge: MainBridge
  inProject: InProject
  files: LoopFiles
}

export function commanderSupervisorFeature({ bridge, inProject, files }: CommanderSupervisorNeeds): void {
  bridge.handle('readTeamCommanderSupervisor', (payload, message) =>
    inProject(payload, message, { empty: { supervisor: null } }, async root => {
      const path = teamCommanderSupervisorPath(root)
      const read = await readJsonStrict(path)
      return read.ok
        ? { ok: true, supervisor: read.json as Fields | null, path }
        : { ok: false, supervisor: null, path, error: read.error }
    }),
  )

  bridge.handle('writeTeamCommanderSupervisor', (payload, message) =>
    inProject(payload, message, {}, async root => {
      const path = teamCommanderSupervisorPath(root)
      const record = normalizeTeamCommanderSupervisorPayload(
        payload.supervisor,
        payload.projectId || basename(root),
      )
      if (record === undefined) return { ok: false, path, error: 'invalid supervisor' }
      await files.save(path, record)
      return { ok: true, path }
    }),
  )
}
