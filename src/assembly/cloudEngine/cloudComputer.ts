/** The tools with which an engine on this computer works on a business's cloud computer. */
import { app } from '../../../shell'
import { createCloudComputer } from '../../lib/cloudEngine/computer/cloudComputer'
import type { Areas } from '..'

export type CloudComputerArea = ReturnType<typeof createCloudComputer>

export function assembleCloudComputer({ account, application, backend, launch }: Areas): CloudComputerArea {
  const cloudComputer = createCloudComputer({
    userDataFolder: app.getPath('userData'),
    scriptCommand: application.scripts.scriptCommand,
    logTelemetry: launch.telemetry.logTelemetry,
    apiJson: backend.apiJson,
    loadAccount: account.mainAccountForRequest,
  })
  application.runningWork.enter('cloudToolsControl', { end: cloudComputer.stop })
  return cloudComputer
}
