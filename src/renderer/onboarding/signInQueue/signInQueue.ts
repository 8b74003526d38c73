/** A person may write to the cloud before they have signed in: their message waits, and goes out right after. */
import type { Backend, Message } from '../../../types'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import type { OutgoingMessage } from '../../chat/model'
import type { Workbench } from '../../frame'
import { plainErrorText } from '../../ui/plainErrorText'
import { windowStorage } from '../../windowStorage'
import { isSignInPrompt, nuvroSays, personSays, talkFirstSignInMessage } from '../messages'
import {
  QUEUE_KEY,
  type QueuedTalkFirstMessage,
  readQueuedTalkFirstMessage,
  routeTalkFirstTarget,
  type TalkFirstTarget,
} from './queuedMessage'

const AT_FIRST_MEETING =
  'I can start on that as soon as you sign in: it lets me think in the cloud. Your message waits right here.'

export async function queueUntilSignIn(
  workbench: Workbench,
  backend: Backend,
  message: OutgoingMessage,
): Promise<string> {
  const { chats } = workbench
  const { text, attachments, projectId, options } = message
  const owner = accountOf(workbench).state.getState().config?.accountOwner
  // It has waited behind a reply, and its writer has signed out since. Whoever signs in next may be somebody else.
  if (options.isUnattended && !owner) throw new Error('Sign in first. The message waits in its chat.')
  const waiting = readQueuedTalkFirstMessage(windowStorage)
  if (waiting && waiting.threadId !== message.threadId) {
    accountOf(workbench).showSignIn(true)
    throw new Error('Sign in first. A message in another chat is already waiting for it.')
  }
  const question = personSays(options.displayText ?? text, attachments)
  const prompt = talkFirstSignInMessage(backend, options.preface && AT_FIRST_MEETING)
  const threadId = message.threadId || chats.newThread(projectId, options.nuvroContext)
  if (!message.threadId) options.onConversationCreated?.(`${projectId}:${threadId}`)
  await chats.editMessages(
    projectId,
    threadId,
    known => [...known.filter(message => !isSignInPrompt(message)), question, prompt],
    { namesChat: true },
  )

  const joined = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('\n\n')
  const queued: QueuedTalkFirstMessage = {
    projectId,
    threadId,
    backend,
    text: joined(waiting?.text, text),
    modelText: joined(waiting?.modelText ?? waiting?.text, options.modelText ?? text),
    attachments: [...(waiting?.attachments ?? []), ...attachments],
    teamMember: chats.state.getState().contextByThread[threadId]?.teamMember,
    queuedAt: Date.now(),
    owner,
    messageIds: [...(waiting?.messageIds ?? []), question.id],
  }
  windowStorage.write(QUEUE_KEY, JSON.stringify(queued))
  return ''
}

/** Once for the window. The sign-in may also have happened while the application was closed. */
export function sendQueuedAfterSignIn(workbench: Workbench): void {
  const { projects, navigation } = workbench
  const account = accountOf(workbench)
  function look(): void {
    const { list } = projects.state.getState()
    const { config } = account.state.getState()
    const queued = list?.length && isSignedIn(config) && readQueuedTalkFirstMessage(windowStorage)
    if (!queued || (queued.owner && queued.owner !== config?.accountOwner)) return
    windowStorage.remove(QUEUE_KEY)
    const { projectId: openProjectId } = navigation.state.getState().place
    void sendOnce(workbench, queued, routeTalkFirstTarget(queued, list, { openProjectId }))
  }
  account.state.subscribe(look)
  projects.state.subscribe(look)
}

/** The other windows may still read what this one has removed from the storage. */
async function sendOnce(
  workbench: Workbench,
  queued: QueuedTalkFirstMessage,
  target: TalkFirstTarget,
): Promise<void> {
  const key = `queued message ${queued.threadId} ${queued.queuedAt}`
  if (await workbench.bridge.takeOnce(key)) await send(workbench, queued, target)
}

/** A crash can bring back a queue that was sent, or whose chat was deleted: then the message isn't in its chat any more. */
async function stillWaits({ chats }: Workbench, queued: QueuedTalkFirstMessage): Promise<boolean> {
  const { projectId, threadId, messageIds } = queued
  await chats.loadThreadIntoWindow(projectId, threadId)
  const { loadFailures, messagesByThread } = chats.state.getState()
  if (!messageIds || loadFailures[threadId] === 'failed') return true
  return messagesByThread[threadId]?.some(({ id }) => messageIds.includes(id)) ?? false
}

async function send(
  workbench: Workbench,
  queued: QueuedTalkFirstMessage,
  { projectId, threadId }: TalkFirstTarget,
): Promise<void> {
  if (!(await stillWaits(workbench, queued))) return
  const { chats, navigation } = workbench
  const { text, attachments, modelText, backend, messageIds = [] } = queued
  const { place } = navigation.state.getState()
  // The team's room shows it already; as a plain chat it would get a tab of its own.
  const isInRoom = place.mainView === 'teamChat' && place.threadId === threadId
  const open = isInRoom ? chats.loadThreadIntoWindow : chats.selectThread
  const edit = (change: (known: Message[]) => Message[]) => chats.editMessages(projectId, threadId, change)
  let left = queued
  try {
    // The turn says it anew.
    const isWaiting = (message: Message) => isSignInPrompt(message) || messageIds.includes(message.id)
    if (await open(projectId, threadId)) {
      await edit(known => known.filter(message => !isWaiting(message)))
      left = { ...queued, messageIds: undefined }
    }
    await chats.send(text, attachments, projectId, threadId, { modelText, targetBackend: backend })
  } catch (error) {
    const unsent = [
      personSays(text, attachments),
      nuvroSays(`I could not send that. ${plainErrorText(error, 'Please send it again.')}`),
    ]
    // Where the chat can't be written to either, the message waits for the next start.
    await edit(known => [...known, ...unsent]).catch(() =>
      // Under another time, since a window has taken the first.
      windowStorage.write(QUEUE_KEY, JSON.stringify({ ...left, queuedAt: Date.now() })),
    )
  }
}
