/** Projects as villages, and talks with their teammates. */
import { worldFeature } from '../features/world/world'
import { isPidAlive } from '../lib/base/process/processIdentity'
import type { GoogleSessionCapture } from '../lib/integrations/google/sessionGuard'
import { resolveProjectDirectoryAsync } from '../lib/projects/projectPaths'
import type { Areas } from '.'

export function assembleWorld(areas: Areas): void {
  const {
    account,
    application,
    backend,
    chat,
    engines,
    googleSession,
    launch,
    memberLoops,
    projects,
    security,
  } = areas
  const { backendUrl, personName } = application.settings

  const world = worldFeature({
    bridge: security.bridge,
    scope: {
      isTrustedSender: security.isTrustedSender,
      worldWindowBindings: projects.google.worldWindowBindings,
      worldWindowScopeGenerations: projects.google.worldWindowScopeGenerations,
      verifySession: session =>
        googleSession.googleSessionGuard.verify(session as GoogleSessionCapture, { allowAnonymous: true }),
      projectContextOf: googleSession.googleContextForSender,
      readProjectsAsync: projects.readProjectsAsync,
      readFreshProjects: projects.readFreshProjects,
      resolveProjectDirectory: resolveProjectDirectoryAsync,
    },
    live: { isPidAlive, isRunningInApp: memberLoops.hasMemberRun },
    town: {
      getToken: async () =>
        launch.env.TARQUEN_AUTH_TOKEN || (await account.loadNuvroCredsAsync()).token || '',
      request: (path, token) =>
        backend.apiJsonCached(backendUrl, path, { token, timeoutMs: 8000 }, { ttlMs: 60_000 }),
    },
    talk: {
      threads: areas.threads,
      assertEditor: chat.ownership.assertEditor,
      findClaude: engines.search.findClaudeBinaryAsync,
      claudeAccountEnv: () => engines.claude.accounts.accountEnv(),
      runProcessCapture: application.runProcessCapture,
      personName,
    },
    projectCampaigns: folder => areas.zeroDizevudi.projectCampaigns(folder),
  })
  areas.windows.accompany({ closed: world.windowClosed })
}
