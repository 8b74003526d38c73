import type { Driver } from '../frame/driver'
import { inspect, verdictOf } from '../frame/inspect'
import { untilLoaded } from '../frame/loading'
import teamHub from '../frame/teamHub.page.js?raw'
import commander from './commander.page.js?raw'
import controls from './controls.page.js?raw'
import firstView from './firstView.page.js?raw'
import hub from './hub.page.js?raw'
import members from './members.page.js?raw'
import system from './system.page.js?raw'
import tasks from './tasks.page.js?raw'
import steps from './teamHubCommand.page.js?raw'
import training from './training.page.js?raw'

const FILES = [teamHub, hub, firstView, training, system, commander, controls, members, tasks, steps]

/**
 * Tests the hub of a prepared project from its first view to a typed task that is stopped again. It changes that
 * project, whose content is defined in `test/app/selfTests/teamHub.test.ts`.
 */
export const runTeamHubCommandSmoke: Driver = async run => {
  const knobs = {
    projectPath: run.knob('PROJECT_PATH'),
    command: run.knob('COMMAND', 'find 3 high quality customer leads'),
    roomTitle: run.knob('ROOM_TITLE'),
    approvalTitle: run.knob('APPROVAL_TITLE'),
  }
  await untilLoaded(run.window.webContents)
  return verdictOf(await inspect(run, FILES, 'commandTheTeam', knobs))
}
