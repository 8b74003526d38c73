import type { Message } from '../../../types'
import type { OutgoingMessage } from '../../chat/model'
import type { Workbench } from '../../frame'
import { windowStorage } from '../../windowStorage'
import { answeringEngine, settleOnEngine, wantedEngine } from '../answeringEngine'
import { nuvroSays, personSays } from '../messages'
import { completeOnboardingProfile } from '../onboardingProfile'
import { type Beat, type FirstMeeting, firstMeetingStep, writeFirstMeeting } from './firstMeeting'

/** Takes the person's words as the answer to the meeting's question, and puts what follows into their chat. */
export async function answerInMeeting(
  workbench: Workbench,
  meeting: FirstMeeting,
  message: OutgoingMessage,
): Promise<string> {
  const { bridge, chats, engines } = workbench
  const { text, attachments, projectId, threadId, options } = message
  const { readiness } = engines.state.getState()
  const hasLocalEngine = readiness?.claude.ok || readiness?.codex.ok
  const { state, beats, firstTurnText } = await firstMeetingStep(
    meeting,
    text,
    hasLocalEngine ? undefined : readiness,
    {
      copyText: bridge.copyText,
      refreshLocalCli: () =>
        engines.refreshReadiness().then(() => ({ cli: engines.state.getState().readiness })),
    },
  )
  writeFirstMeeting(windowStorage, state)
  const targetBackend = answeringEngine(workbench, message)
  if (targetBackend !== wantedEngine(workbench, message))
    await settleOnEngine(workbench, message, targetBackend)
  const lines = beats.map(beatMessage)
  if (firstTurnText === undefined) {
    const said = [personSays(text, attachments), ...lines]
    await chats.editMessages(projectId, threadId, known => [...known, ...said])
    return ''
  }
  completeOnboardingProfile(windowStorage, state.name)
  // The turn asks for their goal, so where they said it before the question about helpers, it would stand there twice.
  const isGoal = (message: Message) => message.role === 'user' && message.text?.trim() === firstTurnText
  // Other words than that, or a chip's, would be lost.
  const isAnswer = [firstTurnText, 'Skip', 'Continue'].includes(text.trim())
  let before: Message[] = []
  await chats.editMessages(projectId, threadId, known => {
    before = known
    return [...known.filter(message => !isGoal(message)), ...(isAnswer ? [] : [personSays(text)])]
  })
  try {
    return await chats.send(firstTurnText, attachments, projectId, threadId, {
      ...options,
      targetBackend,
      preface: lines,
    })
  } catch (error) {
    // It didn't begin: what the person has said stays, and their next answer tries again.
    writeFirstMeeting(windowStorage, meeting)
    await chats.editMessages(projectId, threadId, known => (known.some(isGoal) ? known : before))
    throw error
  }
}

export const beatMessage = ({ text, options, statusLabel }: Beat): Message =>
  nuvroSays(text, { serverOptions: options, statusLabel })
