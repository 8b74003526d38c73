/** The world's feature behind a bridge, over a real repository, real chat files and the stand-in for Claude. */
import { join } from 'node:path'
import { worldFeature } from '../../src/features/world/world'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { isPidAlive } from '../../src/lib/base/process/processIdentity'
import { resolveProjectDirectoryAsync } from '../../src/lib/projects/projectPaths'
import { createThreadStore } from '../../src/lib/threads/threadStore'
import type { Project } from '../../src/types'
import { fakeClaudeBin } from '../fakes/claude/fakeClaude'
import { fakeBridge } from './fakeIpc'
import { gitProject } from './gitProject'
import { nuvroCliAtWork } from './nuvroCliAtWork'

export const ADA = { slug: 'ada', name: 'Ada', role: 'Engineer' }

export function worldAtWork() {
  const { home, root, project, checkoutAt } = gitProject({
    'nuvro/team/ada/MEMBER.md': '---\nname: Ada\nrole: Engineer\ndescription: Minds the valves.\n---\n',
    'nuvro/features/frost/idea.md': 'Warn the evening before.',
  })
  const { bridge, page, tarquen } = fakeBridge()
  const garden: Project = { id: 'garden', kind: 'local', name: 'Garden', path: root, addedAt: 1 }
  /** Tests may change these at any moment. */
  const facts = { projects: [garden], session: 'ann', token: '', town: {} as unknown, meanwhile: () => {} }
  const bindings = new Map<number, { projectId: string; generation: number; session: string }>()
  const generations = new Map<number, number>()
  const threads = createThreadStore({
    dataFolder: join(home, 'data'),
    queueFileOperation: createFileQueue().queueFileOperation,
  })

  function bind(projectId: string) {
    const generation = (generations.get(page.id) ?? 0) + 1
    generations.set(page.id, generation)
    bindings.set(page.id, { projectId, generation, session: facts.session })
    return { ok: true }
  }
  bridge.handle('setActiveGoogleProject', projectId => bind(String(projectId)))
  bind('garden')

  worldFeature({
    bridge,
    scope: {
      isTrustedSender: () => true,
      worldWindowBindings: bindings,
      worldWindowScopeGenerations: generations,
      verifySession: async session => session === facts.session,
      projectContextOf: async () => ({ ok: true, projectId: bindings.get(page.id)?.projectId }),
      readProjectsAsync: async () => facts.projects,
      readFreshProjects: async () => facts.projects,
      resolveProjectDirectory(path) {
        facts.meanwhile()
        return resolveProjectDirectoryAsync(path)
      },
    },
    live: { isPidAlive, isRunningInApp: (_, slug) => slug === 'in-app' },
    town: { getToken: async () => facts.token, request: async () => facts.town },
    talk: {
      threads,
      assertEditor() {},
      findClaude: async () => fakeClaudeBin,
      claudeAccountEnv: () => ({ PATH: process.env.PATH, HOME: home, ANTHROPIC_API_KEY: 'secret' }),
      runProcessCapture: nuvroCliAtWork(home).runProcessCapture,
      personName: 'Ann',
    },
    projectCampaigns: async () => ({ ok: true, campaigns: [] }),
  })
  return { root, project, checkoutAt, garden, facts, tarquen, threads, bind }
}
