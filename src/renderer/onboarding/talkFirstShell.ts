/** Lets a person simply type before anything is set up. What isn't for an engine yet is answered here. */
import { isSignedIn } from '../account/account'
import { accountOf } from '../account/accountOf'
import type { ChatHooks, OutgoingMessage } from '../chat/model'
import { isCloudEngine } from '../engines/enginePickerGroups'
import { feedInCommands } from '../feed/feedRelay'
import type { Workbench } from '../frame'
import { windowStorage } from '../windowStorage'
import { answeringEngine, settleOnEngine, wantedEngine } from './answeringEngine'
import { resolveCommandIntent } from './command'
import { answerInMeeting, beatMessage } from './meeting/answerInMeeting'
import {
  firstMeetingBlock,
  NAME_BEAT,
  newFirstMeeting,
  readFirstMeeting,
  writeFirstMeeting,
} from './meeting/firstMeeting'
import {
  buildFirstRunThreadSeed,
  isFirstRunGreeting,
  isProjectWelcome,
  nuvroSays,
  personSays,
  projectStartInstruction,
} from './messages'
import type { OnboardingProfile } from './onboardingProfile'
import { queueUntilSignIn } from './signInQueue/signInQueue'

/** Set once an engine has answered the person. From then on, they may have chosen the one that is missing now. */
const ANSWERED = 'tarquen:answered:v1'
const LOOK_AROUND = 'Take your time. Your message waits here, and goes out when you sign in.'

/** The first words of a person who has no project. They get one that needs neither a folder nor an account. */
export async function talkFirst(
  { bridge, projects, chats }: Workbench,
  profile: OnboardingProfile,
  text: string,
): Promise<void> {
  const { project, error } = await bridge.bootstrapTalkFirstProject()
  if (!project) throw new Error(error)
  const isNew = !profile.completedAt
  if (isNew) writeFirstMeeting(windowStorage, newFirstMeeting())
  const threadId = chats.newThread(project.id, undefined, [
    ...buildFirstRunThreadSeed(profile),
    ...(isNew ? [beatMessage(NAME_BEAT)] : []),
  ])
  // A save that fails is told in the chat.
  if (isNew) await chats.persistThread(project.id, threadId, { title: 'First meeting' }).catch(() => {})
  await projects.load()
  await chats.send(text, [], project.id, threadId)
}

export function talkFirstHooks(workbench: Workbench): ChatHooks {
  const { chats, projects } = workbench
  const messagesOf = (threadId: string) => chats.state.getState().messagesByThread[threadId]
  const hasAnswer = (threadId: string) =>
    messagesOf(threadId)?.some(({ turnOutcome }) => turnOutcome === 'done') === true
  const isFirstChat = (threadId: string) => isFirstRunGreeting(messagesOf(threadId)?.[0])
  const meetingIn = (threadId: string) =>
    isFirstChat(threadId) ? readFirstMeeting(windowStorage) : undefined

  return {
    takeMessage(message) {
      const { threadId, options } = message
      const meeting = meetingIn(threadId)
      if (meeting && meeting.step !== 'first-turn' && meeting.step !== 'done')
        return answerInMeeting(workbench, meeting, message)
      const command = isFirstChat(threadId) && !options.preface ? runCommand(workbench, message) : undefined
      if (command) return command

      const { config } = accountOf(workbench).state.getState()
      if (!config) return undefined
      const wanted = wantedEngine(workbench, message)
      if (isCloudEngine({ id: wanted }))
        return isSignedIn(config) ? undefined : queueUntilSignIn(workbench, wanted, message)
      // Other senders hear that their engine is missing.
      const isPersons = options.isFromComposer || isProjectWelcome(messagesOf(threadId)?.at(-1))
      const backend = isPersons ? answeringEngine(workbench, message) : wanted
      if (backend === wanted || windowStorage.read(ANSWERED) || hasAnswer(threadId)) return undefined
      // It would cost them credits: they choose the cloud themselves.
      if (isSignedIn(config) && isCloudEngine({ id: backend })) return undefined
      const { text, attachments, projectId } = message
      return settleOnEngine(workbench, message, backend).then(() =>
        chats.send(text, attachments, projectId, threadId, { ...options, targetBackend: backend }),
      )
    },

    async noteFor({ projectId, threadId, history }) {
      // A quick second message can begin before the first turn is saved.
      const meeting = history.some(({ turnOutcome }) => turnOutcome === 'done')
        ? undefined
        : meetingIn(threadId)
      return isProjectWelcome(history.at(-1))
        ? projectStartInstruction(projects.find(projectId)?.name ?? '')
        : meeting && firstMeetingBlock(meeting)
    },

    async turnSaved({ threadId }) {
      if (hasAnswer(threadId)) windowStorage.write(ANSWERED, 'yes')
      const meeting = meetingIn(threadId)
      // A first turn that failed is tried again as a first turn.
      const hasFailed = messagesOf(threadId)?.at(-1)?.turnOutcome === 'failed'
      if (meeting?.step === 'first-turn' && !hasFailed)
        writeFirstMeeting(windowStorage, { ...meeting, step: 'done' })
    },

    receiptActions: {
      async 'look-around'({ projectId, threadId, message }) {
        const meeting = readFirstMeeting(windowStorage)
        if (meeting) writeFirstMeeting(windowStorage, { ...meeting, lookedAround: true })
        await chats.editMessages(projectId, threadId, known =>
          known.map(each =>
            each.id === message.id ? { ...each, text: LOOK_AROUND, setup: undefined } : each,
          ),
        )
        chats.newChat(projectId)
      },
    },
  }
}

function runCommand(
  workbench: Workbench,
  { text, attachments, projectId, threadId }: OutgoingMessage,
): Promise<string> | undefined {
  const { chats, projects, listActions } = workbench
  const account = accountOf(workbench)
  const intent = resolveCommandIntent(text, {
    projects: projects.state.getState().list ?? [],
    activeProjectId: projectId,
    openSettings: () => workbench.dialogs.openSettings(),
    addFolder: listActions.addFolder,
    signIn: isSignedIn(account.state.getState().config) ? undefined : () => account.showSignIn(true),
    newChat: chats.newChat,
    feed: feedInCommands(workbench, projectId),
  })
  if (!intent || attachments.length > 0 || chats.state.getState().runningThreads.has(threadId))
    return undefined
  const said = [personSays(text), nuvroSays(intent.answer.replaceAll('\n', '\n\n'))]
  return chats
    .editMessages(projectId, threadId, known => [...known, ...said])
    .then(() => intent.run?.())
    .then(() => intent.answer)
}
