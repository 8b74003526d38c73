/** How the chat answers a request for a fix or an app. A rejection is shown at the composer. */
import { LOCAL_APP_BOUNDARY } from '../../lib/apps/local/purpose'
import { sortedBy } from '../../lib/base/lists'
import { hasEnded } from '../../lib/pains/fixRuns/stages'
import { tellInChat } from '../chat/commands/tellInChat'
import type { OutgoingMessage } from '../chat/model'
import { isUnnamed, titleFromMessages } from '../chat/model/threads'
import type { Workbench } from '../frame'
import { personSays } from '../onboarding/messages'
import { plainErrorText, toolErrorText } from '../ui/plainErrorText'
import { showRun } from './followRuns'
import type { ProblemRequest } from './problemRequest'
import { runMessageIn } from './runMessage'

const REPLIES = {
  help: 'Describe the problem after /fix, for example: /fix the export drops its last row. I build the fix in a separate checkout, have it tested and independently reviewed, and merge it into main. Say "this app" to fix Nuvro itself.',
  'app-help':
    'What should the app be for? I can build a reading list, a notes app or an idea collection. For example: make me a reading list app.',
  'app-unsupported': LOCAL_APP_BOUNDARY,
}

export async function answerRequest(
  workbench: Workbench,
  { text, attachments, projectId, threadId: known, options }: OutgoingMessage,
  request: ProblemRequest,
): Promise<string> {
  const { bridge, chats, projects } = workbench
  const threadId = known || chats.newThread(projectId, options.nuvroContext)
  if (!known) options.onConversationCreated?.(`${projectId}:${threadId}`)
  const question = personSays(text, attachments)
  await chats.editMessages(projectId, threadId, messages => [...messages, question])
  const listed = chats.state.getState().threadsByProject[projectId]?.find(({ id }) => id === threadId)
  // Names the chat, as no turn will do so. A failed save shows itself.
  if (isUnnamed(listed?.title)) {
    const subject = { ...question, text: 'problem' in request ? request.problem : text }
    await chats.persistThread(projectId, threadId, { title: titleFromMessages([subject]) }).catch(() => {})
  }

  /** Each returns the text to show beside the run's own message. */
  async function start({ kind, problem, target }: Extract<ProblemRequest, { problem: string }>) {
    const project = projects.find(projectId)
    const projectPath = project?.kind === 'cloud' ? '' : (project?.path ?? '')
    // Checked first, so that the person isn't asked to allow a run that can't begin.
    if (!projectPath && (kind === 'app' || target === 'project'))
      return 'That needs a project on this computer. Open one, and ask again there.'
    const before = chats.state.getState().messagesByThread[threadId] ?? []
    const { run, error } = await bridge.startProblemLoop({
      projectPath,
      sourceThreadId: threadId,
      problem,
      member: chats.state.getState().contextByThread[threadId]?.teamMember,
      target,
      ...(kind === 'app' && { kind }),
    })
    if (!run) return toolErrorText(error, 'That could not be started. Try again.')
    showRun(workbench, run)
    if (runMessageIn(before, run.runId)) return 'That is already under way. Its progress is shown above.'
    return attachments.length > 0 ? 'The builder gets only your words, not what you have attached.' : ''
  }

  async function stop() {
    const { runs, error } = await bridge.listProblemLoops({ sourceThreadId: threadId })
    const isApp = /app$/i.test(text.trim())
    const shown = (chats.state.getState().messagesByThread[threadId] ?? []).map(
      ({ meta }) => meta?.nativeProblemRun?.runId,
    )
    // The last one in the chat, of which the person has just read.
    const open = sortedBy(
      runs.filter(run => !hasEnded(run)),
      ({ runId }) => -shown.indexOf(runId),
    )
    const run = open.find(({ kind }) => (kind === 'app') === isApp) ?? open[0]
    if (!run) return error || 'No fix or app build is running in this chat.'
    const answer = await bridge.stopProblemLoop({ runId: run.runId })
    return answer.run?.message ?? toolErrorText(answer.error, 'That could not be stopped. Try again.')
  }

  const reply =
    'problem' in request
      ? await start(request).catch(failed)
      : request.kind === 'stop'
        ? await stop().catch(failed)
        : REPLIES[request.kind]
  if (reply) await tellInChat(chats, { projectId, threadId }, reply)
  return reply
}

const failed = (error: unknown) => plainErrorText(error, 'That did not work. Try again.')
