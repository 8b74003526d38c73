import type { Chats } from '../model'
import { setPlanMode } from '../model/planMode'
import { planReply } from '../tools/labels/plan'

/** Sends what the person has answered with a button. Consent to a plan ends the planning, or nothing could carry it out. */
export async function sendReply(
  chats: Pick<Chats, 'send'>,
  words: string,
  projectId: string,
  threadId: string,
): Promise<void> {
  if (words === planReply().message) setPlanMode(threadId, false)
  await chats.send(words, [], projectId, threadId)
}
