/** A project, a window that asks about its team, and everything behind it: real files and the tool's stand-in. */
import { join } from 'node:path'
import { vi } from 'vitest'
import { membersFeature } from '../../src/features/members/members'
import type { MainConfig } from '../../src/lib/account/configuration'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import type { CatalogApp } from '../../src/lib/members/hiring/memberDraft'
import type { MembersNeighbours } from '../../src/lib/members/neighbours'
import { createRoster } from '../../src/lib/members/roster/roster'
import { createProjectPaths } from '../../src/lib/projects/projectPaths'
import { createProjectSetup } from '../../src/lib/projects/setup/projectSetup'
import { createTaskCommand } from '../../src/lib/tasks/taskCommand'
import { createThreadStore } from '../../src/lib/threads/threadStore'
import type { Project, ProjectMemberContract, Thread } from '../../src/types'
import { writeTree } from './cloudFolders/trees'
import { documentStore } from './documentStore'
import { fakeBridge } from './fakeIpc'
import { noMembersNeighbours, noProjectsNeighbours } from './neighbours'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'

export function membersAtWork() {
  const [home, projectPath] = [temporaryFolder(), temporaryFolder()]
  const { bridge, tarquen } = fakeBridge()
  const { tool, env, settings, nuvroCli, runProcessCapture } = nuvroCliAtWork(home)
  const { runs, alwaysOn, homePlayer } = noMembersNeighbours
  /** Tests may replace parts of them. */
  const neighbours: MembersNeighbours = {
    runs: { ...runs },
    alwaysOn: { ...alwaysOn },
    homePlayer: { ...homePlayer },
  }
  const apps: CatalogApp[] = []
  const clock = { now: Date.now() }
  const isTrustedSender = vi.fn(() => true)
  const apiJsonCached = vi.fn(async (): Promise<object> => ({ members: [] }))
  const logTelemetry = vi.fn()
  const folderTrust = { noteHired: vi.fn(async () => {}), trustForTeam: vi.fn(async () => true) }

  const project: Project = { id: 'garden', kind: 'local', name: 'garden', path: projectPath, addedAt: 1 }
  const readProjectsAsync = async () => [project]
  const paths = createProjectPaths({ readProjectsAsync, neighbours: noProjectsNeighbours })
  const { queueFileOperation } = createFileQueue()
  const threads = createThreadStore({ dataFolder: join(home, '.tarquen'), queueFileOperation })
  const runNuvroTaskCommand = createTaskCommand({
    nuvroCli,
    runProcessCapture,
    safeTaskProjectPathAsync: paths.safeTaskProjectPathAsync,
  })
  const members = membersFeature({
    bridge,
    isTrustedSender,
    projects: {
      ...paths,
      readProjectsAsync,
      memberProjectRootAsync: payload => paths.safeProjectPathAsync(Object(payload).projectPath),
    },
    threads,
    folderTrust,
    setup: createProjectSetup({ home, env, settings, version: '1.0.0', nuvroCli }),
    roster: createRoster({
      getConfigPayloadAsync: async () =>
        ({ authToken: 'token', backendUrl: 'http://localhost' }) as MainConfig,
      apiJsonCached,
      logTelemetry,
      neighbours,
    }),
    changeMarkdown: documentStore().changeMarkdown,
    queueFileOperation,
    loadMemberAppCatalog: async () => apps,
    runNuvroTaskCommand,
    neighbours,
    now: () => clock.now,
  })

  return {
    ...members,
    tarquen,
    projectPath,
    tool,
    threads,
    nuvroCli,
    neighbours,
    apps,
    clock,
    isTrustedSender,
    apiJsonCached,
    logTelemetry,
    runNuvroTaskCommand,
    /** A path in the folder of the team. */
    team: (path = '') => join(projectPath, 'nuvro/team', path),
    write: (files: Record<string, string>) => writeTree(projectPath, files),
    slugs: async () => (await tarquen.listProjectTeam(projectPath, true)).map(({ slug }) => slug),
    hire: (name: string, more: Partial<ProjectMemberContract> = {}) =>
      tarquen.createProjectMember({ projectPath, contract: { ...contract, name, ...more } }),
    saveChat: (id: string, fields: Partial<Thread> = {}) =>
      threads.writeThread({
        id,
        projectId: project.id,
        title: id,
        createdAt: 1,
        updatedAt: 1,
        messages: [],
        ...fields,
      }),
  }
}

const contract = {
  role: 'Gardener',
  mission: 'Keep the beds\n  watered.',
  scope: 'The valves',
  proof: 'A wet bed',
  stopRule: 'It costs money',
}
