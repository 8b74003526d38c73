import type { Lane } from '../chat/model/turns/lanes'
import { isNamed, readOnboardingProfile } from '../onboarding/onboardingProfile'
import { windowStorage } from '../windowStorage'

/** The model on this computer has no session and reads no files: it gets only the chat's text. */
export const homeLane: Lane = (
  streams,
  { threadId, projectId, history, request, memberSlug, draftTarget, onEvent, onStart },
) => {
  const { name } = readOnboardingProfile(windowStorage)
  const said = history.flatMap(({ role, text, pending }) => (text && !pending ? { role, content: text } : []))
  return streams.streamHomeChat({
    threadId,
    projectId,
    messages: [...said, { role: 'user', content: request }],
    ownerName: isNamed(name) ? name : undefined,
    memberSlug: memberSlug ?? 'home-player',
    draftTarget,
    onEvent,
    onStart,
  })
}
