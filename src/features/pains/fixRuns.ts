/**
 * Starts, lists and stops fix runs, and opens the apps that they have built. The person has allowed each start in a
 * native dialog.
 */
import { realpath } from 'node:fs/promises'
import type { MainBridge } from '../../../bridge/main'
import type { LocalCatalog } from '../../lib/apps/local/localCatalog'
import { LOCAL_APP_BOUNDARY, localAppPurpose } from '../../lib/apps/local/purpose'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { type Fields, recordOf, textOf } from '../../lib/base/json/fields'
import { memberLoopSlug } from '../../lib/members/identity'
import { DESKTOP_OWNER, type RunRequest } from '../../lib/pains/fixRuns/job'
import {
  LONGEST_THREAD_ID,
  type NativeProblemLoopRuntime,
} from '../../lib/pains/fixRuns/runtime/nativeProblemLoopRuntime'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../lib/security/folderTrust/folderTrust'
import type { PageMessage } from '../../lib/security/pages'

export interface FixRunsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  runtime: NativeProblemLoopRuntime
  isInternalBuild: () => Promise<boolean>
  /** The application's own source checkout; empty if there is none. */
  desktopSourceRoot: string
  findCliRoot: () => Promise<string>
  safeProjectPathAsync: (path: string) => Promise<string | null>
  /** Asked first, as a run starts the project's own tests. A refusal counts, whatever the question was about. */
  mayTeamWork: FolderTrust['mayTeamWork']
  assertEditor: (windowId: number, threadId: string) => void
  activeTabOf: (message: PageMessage) => { url?: string; title?: string } | undefined
  catalogRoot: string
  localCatalog: () => Promise<Pick<LocalCatalog, 'resolve'>>
}

export function fixRunsFeature(needs: FixRunsNeeds): void {
  const { bridge, runtime, safeProjectPathAsync, assertEditor } = needs

  const trusted =
    <const Answer>(answer: (payload: Fields, message: PageMessage) => Promise<Answer>) =>
    (payload: unknown, message: PageMessage) =>
      needs.isTrustedSender(message)
        ? answerOrRefuse(() => answer(recordOf(payload), message))
        : refuse('untrusted sender')

  bridge.handle(
    'startProblemLoop',
    trusted(async (payload, message) => {
      if (!(await needs.isInternalBuild()))
        return refuse(
          'Local app building and repair need a dev or internal Nuvro build with a desktop source checkout and local Codex and Claude setup.',
        )
      const [sourceThreadId, problem] = [textOf(payload.sourceThreadId), textOf(payload.problem)]
      const app = payload.kind === 'app' && (await appBuild(problem, payload.projectPath))
      const target = !app && payload.target === 'project' ? 'project' : 'desktop'
      const projectPath =
        target === 'desktop'
          ? await desktopSource()
          : await registered(payload.projectPath, 'invalid project')
      if (target === 'project' && !(await needs.mayTeamWork(projectPath))) return refuse(TEAM_NOT_TRUSTED)
      assertEditor(message.sender.id, sourceThreadId)
      const sourceMember = memberLoopSlug(payload.member) || 'nuvro'
      const tab = needs.activeTabOf(message)
      return runtime.start({
        projectPath,
        sourceThreadId,
        problem,
        member: target === 'desktop' ? DESKTOP_OWNER : sourceMember,
        sourceMember,
        target,
        cliRoot: await needs.findCliRoot(),
        browser: tab ? { url: textOf(tab.url).slice(0, 2048), title: textOf(tab.title).slice(0, 300) } : null,
        ...app,
      })
    }),
  )

  const list = trusted(async payload => {
    const threadId = textOf(payload.sourceThreadId)
    return threadId && threadId.length <= LONGEST_THREAD_ID
      ? runtime.list(threadId)
      : refuse('source conversation required')
  })
  bridge.handle('listProblemLoops', async (payload, message) => ({
    runs: [],
    ...(await list(payload, message)),
  }))

  bridge.handle(
    'stopProblemLoop',
    trusted(async (payload, message) => {
      const runId = textOf(payload.runId)
      const run = await runtime.get(runId)
      if (run) assertEditor(message.sender.id, run.sourceThreadId ?? '')
      return runtime.stop(runId)
    }),
  )

  bridge.handle(
    'resolveBuiltApp',
    trusted(async payload => {
      const run = await runtime.get(textOf(payload.runId))
      const isMergedApp = run?.kind === 'app' && run.stage === 'merged'
      if (
        !isMergedApp ||
        run.sourceThreadId !== payload.sourceThreadId ||
        !run.commit ||
        !run.appSlug ||
        !run.catalogProjectPath
      )
        return refuse('This build has no merged app to open.')
      const { runId, commit, appSlug, catalogProjectPath: projectPath } = run
      await registered(projectPath, 'The app’s project is unavailable.')
      const resolved = await (await needs.localCatalog()).resolve(projectPath, appSlug, { runId, commit })
      return resolved.ok ? { ok: true, app: resolved.app, projectPath } : { ...resolved, projectPath }
    }),
  )

  async function appBuild(problem: string, project: unknown): Promise<Partial<RunRequest>> {
    if (!localAppPurpose(problem)) throw new Error(LOCAL_APP_BOUNDARY)
    const catalogProjectPath = await registered(project, 'Choose a local project before building an app.')
    return { kind: 'app', catalogProjectPath, catalogRoot: needs.catalogRoot }
  }

  async function desktopSource(): Promise<string> {
    if (!needs.desktopSourceRoot)
      throw new Error(
        'This installed app needs its desktop source checkout configured before it can build and land an app fix.',
      )
    return realpath(needs.desktopSourceRoot).catch(cause => {
      throw new Error('The configured desktop source checkout is unavailable.', { cause })
    })
  }

  async function registered(path: unknown, otherwise: string): Promise<string> {
    const project = textOf(path) && (await safeProjectPathAsync(textOf(path)))
    if (!project) throw new Error(otherwise)
    return project
  }
}
