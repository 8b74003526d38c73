/** Contacts: the CRM on this computer, the desk at the backend, and the screens of the CRM apps. */
import { crmFeature } from '../../features/integrations/crm'
import { type CrmApps, createCrmApps } from '../../lib/apps/live/crmApps'
import { createDeskRequests } from '../../lib/integrations/crm/desk/deskRequests'
import { createLocalCrm } from '../../lib/integrations/crm/local/localCrm'
import type { Areas } from '..'

export function assembleCrm(areas: Areas): CrmApps {
  const { appPath, env, home, telemetry } = areas.launch
  const { getConfigPayloadAsync } = areas.account
  const { apiJson } = areas.backend

  const local = createLocalCrm({
    appPath,
    env,
    home,
    agentPathEnv: areas.application.agentPathEnv,
    runProcessCapture: areas.application.runProcessCapture,
    mayRun: areas.security.folderTrust.mayRun,
    safeProjectPathAsync: areas.projects.safeProjectPathAsync,
    runAppGenerationTurn: areas.apps.runAppGenerationTurn,
    logTelemetry: telemetry.logTelemetry,
  })
  const { noteCrmDeskToday } = areas.notifications.sources
  const desk = createDeskRequests({ getConfigPayloadAsync, apiJson, noteCrmDeskToday })
  crmFeature({ bridge: areas.security.bridge, local, desk })
  return createCrmApps({ readLocalCrm: local.read, getConfigPayloadAsync, apiJson })
}
