import type { Backend, Message } from '../../../types'
import type { OutgoingMessage } from '../../chat/model'
import { canStepIn, cloudEngineOptions, engineOptions } from '../../engines'
import type { Workbench } from '../../frame'
import { windowStorage } from '../../windowStorage'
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
  const targetBackend = await settleOnEngine(workbench, message)
  const lines = beats.map(beatMessage)
  const add = (said: Message[]) => chats.editMessages(projectId, threadId, known => [...known, ...said])
  if (firstTurnText === undefined) {
    await add([personSays(text, attachments), ...lines])
    return ''
  }
  completeOnboardingProfile(windowStorage, state.name)
  // The turn repeats their goal. Other words than that, or a chip's, would be lost.
  if (![firstTurnText, 'Skip', 'Continue'].includes(text.trim())) await add([personSays(text)])
  return chats.send(firstTurnText, attachments, projectId, threadId, {
    ...options,
    targetBackend,
    preface: lines,
  })
}

export const beatMessage = ({ text, options, statusLabel }: Beat): Message =>
  nuvroSays(text, { serverOptions: options, statusLabel })

/**
 * The first turn shouldn't fail for want of a program that the person has never heard of, and neither should their next
 * chat. Where nothing on this computer is ready it goes to the cloud, and waits there for the sign-in.
 */
async function settleOnEngine(
  { chats, engines }: Workbench,
  { projectId, threadId, options }: OutgoingMessage,
): Promise<Backend> {
  const { readiness, cloud, defaults } = engines.state.getState()
  const wanted = options.targetBackend ?? chats.state.getState().backendByThread[threadId] ?? defaults.backend
  const tiers = cloudEngineOptions(cloud)
  const offered = [...engineOptions(readiness), ...tiers]
  if (offered.find(({ id }) => id === wanted)?.ready !== false) return wanted
  const backend = (offered.find(canStepIn) ?? tiers[0])?.id ?? wanted
  if (backend === wanted) return wanted
  engines.setDefaults({ backend })
  await chats.saveEngineChoice(projectId, threadId, { backend })
  return backend
}
