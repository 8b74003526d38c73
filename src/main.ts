/**
 * Where the application starts. Copies that must not run leave here, before anything of them exists; the browser
 * that draws the windows comes up while the rest of the application loads (application.ts).
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { app, BrowserWindow, dialog, globalShortcut, Notification, shell } from '../shell'
import { beforeReady, engineStarted, startEngine } from '../shell/startEngine'
import { makeDataFolder, tarquenDir } from './lib/application/dataFolder'
import { exitInBackgroundWork } from './lib/application/startup/backgroundWork'
import { beginBoot } from './lib/application/startup/boot'
import { browserSwitches } from './lib/application/startup/browserSwitches'
import { enableCompileCache } from './lib/application/startup/compileCache'
import { ownUserDataDir } from './lib/application/startup/explicitUserData'
import { FULL_DISK, isStuckOnFullDisk } from './lib/application/startup/fullDisk'
import { installInvisibleRun } from './lib/application/startup/invisibleRun'
import { createLaunchTrace } from './lib/application/startup/launchTrace'
import { installProcessGuards } from './lib/application/startup/processGuards'
import { tellStartFailure } from './lib/application/startup/readyStep'
import { detectSelfTest, isSmokeEnv } from './lib/application/startup/selfTest'
import { claimAppInstance } from './lib/application/startup/singleInstance'
import { leaveWithNotice } from './lib/application/startup/systemNotice'
import { exitTestRunBeforeWindow } from './lib/application/startup/testRun'
import { createFileQueue } from './lib/base/files/fileQueue'
import { detectMachine } from './lib/base/machine'
import { applySmokeOfflineGuard } from './lib/selfTests/offlineGuard'
import { detectAgentRun } from './lib/telemetry/agentRun'
import { createTelemetryLog } from './lib/telemetry/telemetryLog'
import { guardReopenDuringUpdate } from './lib/updates/handoff/reopenGuard'

const { env, argv, platform } = process
const { isPackaged } = app
const appPath = app.getAppPath()
// Node.js finds the home without it. The programs that we start don't.
if (!env.HOME) {
  delete env.HOME
  env.HOME = homedir()
}
const home = homedir()
const selfTest = detectSelfTest(env)

// Who must not run leaves; who must not be seen hides.
exitInBackgroundWork(env)
exitTestRunBeforeWindow({ appPath, env, argv, platform })
const invisible = installInvisibleRun({
  appPath,
  env,
  argv,
  platform,
  shell: { app, BrowserWindow, dialog, globalShortcut, Notification, shell },
})
const instance = claimAppInstance({ app })
const machine = detectMachine(env)
const isAgentCopy = env.TARQUEN_AGENT_RUN === '1' || env.TARQUEN_AGENT_ACTIVITY_SMOKE === '1'
const updateHandoffDir = instance.action === 'claimed' && !isAgentCopy ? app.getPath('userData') : ''
if (updateHandoffDir)
  guardReopenDuringUpdate({
    folder: updateHandoffDir,
    version: app.getVersion(),
    machine,
    env,
    appPath,
    exit: app.exit,
  })
const explicitUserDataDir = ownUserDataDir({ smokeDir: selfTest.userDataDir, argv, env })
if (explicitUserDataDir) app.setPath('userData', explicitUserDataDir)
// Before anybody has looked for an engine or the backend.
if (isSmokeEnv(env)) applySmokeOfflineGuard(env)

// From here on a launch that dies is noticed.
const dataFolder = tarquenDir(home)
try {
  makeDataFolder(dataFolder)
  if (!explicitUserDataDir) makeDataFolder(app.getPath('userData'))
} catch {
  // Whoever needs the folder hears what is wrong with it, and has a window to say so.
}
enableCompileCache({
  isPackaged,
  folder: join(dataFolder, 'compile-cache'),
  entry: join(appPath, 'dist/main.js'),
})
const trace = createLaunchTrace({ path: env.TARQUEN_LAUNCH_TRACE_PATH, isPackaged })
const files = createFileQueue()
const { agentRun } = detectAgentRun({ appPath, env })
const telemetry = createTelemetryLog({
  filePath: join(dataFolder, 'telemetry.jsonl'),
  queueFileOperation: files.queueFileOperation,
  agentRun,
})
installProcessGuards({ ...trace, ...telemetry })
trace.writeLaunchTrace('core-loaded')
const boot = beginBoot({ dataFolder, version: app.getVersion(), dev: !isPackaged, ...telemetry })

export type Launch = typeof launch
const launch = {
  home,
  dataFolder,
  appPath,
  env,
  machine,
  platform: machine.platform,
  isPackaged,
  agentRun,
  isSelfTest: selfTest.on,
  explicitUserDataDir,
  updateHandoffDir,
  invisible,
  trace,
  files,
  telemetry,
  boot,
}

for (const [name, value] of browserSwitches({ env, platform, isPackaged, selfTest: selfTest.on }))
  app.commandLine.appendSwitch(name, value)
// The window that comes first shows the page's own ground until the page is there.
const firstWindow = { title: 'Nuvro', backgroundColor: 'light-dark(#fffcf7, #0b0b0d)' }
startEngine(firstWindow).catch(error =>
  tellStartFailure(error, { ...trace, ...telemetry, dialog, Notification, exit: app.exit }),
)
void isStuckOnFullDisk({ started: engineStarted, folder: app.getPath('userData') }).then(
  isStuck => isStuck && leaveWithNotice(FULL_DISK, { Notification, exit: app.exit }),
)

const application = trace
  .tracedImport('application', './application', () => import('./application'))
  .then(({ startApplication }) => startApplication(launch))
// The shell waits with its events until everybody who listens to them is there.
beforeReady(() => application)
