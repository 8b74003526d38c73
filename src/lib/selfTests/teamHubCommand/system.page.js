/** The loop's machinery: its runner, its pause switch, and the command that installs its scheduler. */
import { press, shownText, visibleButton } from '../frame/screen.page.js'
import { gate, need, one, sleep, waitFor } from '../frame/steps.page.js'
import { answerTo, hasAll, marked } from '../frame/teamHub.page.js'
import { buttonIn, showsAll } from './hub.page.js'

/** @param {import('./hub.page.js').PreparedProject} project */
export async function useSystemPanel(project) {
  const system = need(openSystemPanel(), 'Team system disclosure did not render')
  await sleep(100)
  return {
    loopRunnerOk: await gate(
      () => hasAll(marked('loop-runner'), marked('loop-execution')) || showsAll('Loop runner', 'Run tick'),
      'Team loop runner did not render',
    ),
    loopControlOk: await pauseAndResume(system, project),
    loopLaunchAgentOk: await copyInstallCommand(),
  }
}

function openSystemPanel() {
  for (const name of ['more', 'backstage', 'system']) {
    const fold = one(marked(name))
    if (fold instanceof HTMLDetailsElement) fold.open = true
  }
  return one(marked('system'))
}

/** @param {HTMLElement} system @param {import('./hub.page.js').PreparedProject} project */
async function pauseAndResume(system, { path }) {
  const { getTeamHubLoopControl, setTeamHubLoopControl } = window.tarquen ?? {}
  await waitFor(() => hasAll(marked('loop-control')) && showsAll('Loop control'), 150)
  need(
    hasAll(marked('loop-control')) && [getTeamHubLoopControl, setTeamHubLoopControl].every(Boolean),
    'Team loop control did not render',
  )
  const read = () => answerTo(bridge => bridge.getTeamHubLoopControl(path))

  /** Returns the loop's new state. @param {'Pause' | 'Resume'} label */
  async function switchLoop(label) {
    const paused = label === 'Pause'
    const shown = marked('loop-control', paused ? 'paused' : 'armed')
    need(press(buttonIn(system, label)), `Team ${label} button unavailable`)
    await waitFor(async () => (await read())?.paused === paused && hasAll(shown), 150)
    return read()
  }
  const pausedStatus = await switchLoop('Pause')
  need(pausedStatus?.paused, 'Team Pause did not persist', { pausedStatus })
  const resumedStatus = await switchLoop('Resume')
  return need(!resumedStatus?.paused, 'Team Resume did not persist', { resumedStatus })
}

async function copyInstallCommand() {
  const scheduler = () => one(marked('launch-agent'))
  await waitFor(() => scheduler() && showsAll('Scheduler not installed', 'Copy install'), 150)
  need(scheduler(), 'Team LaunchAgent status did not render')
  need(press(visibleButton(/^Copy install$/)), 'Team LaunchAgent copy button unavailable')
  return gate(
    () =>
      showsAll('Copied LaunchAgent install command.') ||
      (/Copy install/i.test(shownText(scheduler())) && showsAll(/Receipt saved/i)),
    'Team LaunchAgent install command did not copy',
  )
}
