import type { Chats } from '../model'
import { setPlanMode } from '../model/planMode'
import type { Reply } from '../tools'
import { planReply } from '../tools/labels/plan'

/** Sends what the person has answered with a button. Consent to a plan ends the planning, or nothing could carry it out. */
export async function sendReply(
  chats: Pick<Chats, 'send'>,
  { message, label }: Reply,
  projectId: string,
  threadId: string,
): Promise<void> {
  const consent = planReply()
  // An engine may offer the same message under a label that says something else.
  if (message === consent.message && label === consent.label) setPlanMode(threadId, false)
  await chats.send(message, [], projectId, threadId)
}
