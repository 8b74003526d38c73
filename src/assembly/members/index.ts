/** A project's teammates as folders of files. What they do is the business of `memberRuns`. */
import { membersFeature } from '../../features/members/members'
import { defaultPackRoot, loadAppCatalog } from '../../lib/apps/appCatalog'
import { createTeamWork } from '../../lib/members/lifecycle/teamWork'
import { createRoster, type Roster } from '../../lib/members/roster/roster'
import type { Areas } from '..'
import { membersSlots } from '../slots'

export type MembersArea = Roster & ReturnType<typeof membersFeature>

export function assembleMembers(areas: Areas): MembersArea {
  const { account, application, backend, docs, launch, productCli, projects, security, tasks, threads } =
    areas
  const neighbours = membersSlots(areas)

  const roster = createRoster({
    getConfigPayloadAsync: account.getConfigPayloadAsync,
    apiJsonCached: backend.apiJsonCached,
    logTelemetry: launch.telemetry.logTelemetry,
    neighbours,
  })
  const lifecycle = membersFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    projects,
    threads,
    setup: productCli.projectSetup,
    roster,
    changeMarkdown: docs.store.changeMarkdown,
    queueFileOperation: launch.files.queueFileOperation,
    folderTrust: security.folderTrust,
    loadMemberAppCatalog: () => loadAppCatalog(defaultPackRoot(launch.appPath, launch.env)),
    runNuvroTaskCommand: tasks.runNuvroTaskCommand,
    neighbours,
  })
  application.runningWork.listWith(createTeamWork({ runs: application.runs, stopWork: lifecycle.stopWork }))
  return { ...roster, ...lifecycle }
}
