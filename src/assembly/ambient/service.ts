/** The single listening service, with all that it needs to answer, judge and hand on work. */
import { app } from '../../../shell'
import { createAmbientNuvro } from '../../lib/ambient/cloudAnswers'
import { createJobsBridge } from '../../lib/ambient/jobs/jobsBridge'
import { createJobOperations } from '../../lib/ambient/jobs/operations'
import { ambientWorkRequested, classifyAmbientIntent } from '../../lib/ambient/judge/intent'
import { createLocalClaude } from '../../lib/ambient/programs'
import type { NightModeNeeds, NightModeService } from '../../lib/ambient/service/contract'
import { createNightModeService } from '../../lib/ambient/service/nightMode'
import { detectMachine } from '../../lib/base/machine'
import { createExecutableSearch } from '../../lib/base/process/findExecutable'
import { authTokenForBackend } from '../../lib/cloudEngine/backendChoice'
import type { Areas } from '..'
import type { AmbientLearningParts } from './learning'

export function assembleNightModeService(
  areas: Areas,
  {
    nightRoot,
    legacyRoot,
    listenerScript,
    env,
    pretended,
    learning,
    createNightModeJudge,
  }: AmbientLearningParts,
  onStatus: NightModeNeeds['onStatus'],
): NightModeService {
  const { account, application, backend, cloudEngine, engines, launch, tasks } = areas
  const { queueFileOperation } = launch.files

  const claude = createLocalClaude({
    home: launch.home,
    env: launch.env,
    findExecutableOnPathAsync: createExecutableSearch(application.agentPathEnv),
    runProcessCapture: application.runProcessCapture,
    claudeAccountEnv: () => engines.claude.accounts.accountEnv(engines.claude.accounts.defaultProfile()),
  })
  const nuvro = createAmbientNuvro({
    stream: backend.streamSsePostWithRetry,
    async config() {
      const { authToken, backendUrl } = await account.getConfigPayloadAsync({ includeCli: false })
      const { url } = await cloudEngine.resolveNuvro2BackendUrl({
        configuredBackendUrl: backendUrl,
        useTools: false,
      })
      return { backendUrl: url, authToken: authTokenForBackend(url, authToken), signedIn: !!authToken }
    },
  })
  const operations = createJobOperations({
    createTaskFromPayload: tasks.createTaskFromPayload,
    runNuvroTaskCommand: tasks.runNuvroTaskCommand,
    runs: application.runs,
    startWork: areas.memberLoops.startWork,
    nuvroCli: areas.productCli.nuvroCli,
    streamMemberLoopLines: areas.memberLoops.streamMemberLoopLines,
    firstPage: () => areas.windows.pages()[0],
    ledgerFile: cloudEngine.ledger.ledgerFile,
  })

  return createNightModeService({
    nightRoot,
    legacyRoot,
    listenerScript,
    env,
    machine: pretended ? detectMachine({ TARQUEN_FAKE_MACHINE: pretended }) : launch.machine,
    ownProcessIds: app.getProcessIds,
    openInChrome: url => account.links.openLink(url, 'chrome'),
    queueFileOperation,
    onStatus,
    log: launch.telemetry.logTelemetry,
    resolveClaudeBin: claude.resolveAmbientLocalClaudeBin,
    localClaudeReady: claude.localAmbientClaudeReady,
    resolveCodexBin: engines.search.findCodexBinaryAsync,
    nuvro,
    judge: createNightModeJudge(),
    classifyAmbientIntent,
    ambientWorkRequested,
    learning,
    createMind: () => areas.mind.ambient(),
    createJobs: host =>
      createJobsBridge(host, { nightRoot, queueFileOperation, learning, classifyAmbientIntent, operations }),
  })
}
