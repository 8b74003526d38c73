import { deskThreadsOf, HOME_PLAYER } from '../chat/desks/deskThreads'
import { staysOnDevice } from '../chat/model'
import { useWorkbench } from '../frame'
import { teamScreenOf } from '../members/teamScreen'
import { Button } from '../ui'
import { plainErrorText } from '../ui/plainErrorText'
import { type HeldMessage, heldMessagesOf } from './heldMessages'
import { sendUnchecked } from './privateCheck'

const LOOKS_PRIVATE = 'This looks private, so it has not left this Mac.'
const UNREAD = 'Olni was interrupted while checking this, so it has not left this Mac.'

export function HeldMessageBar({ message }: { message: HeldMessage }) {
  const workbench = useWorkbench()
  const { hold, drop } = heldMessagesOf(workbench)
  const { text, attachments, projectId, isPrivate, error } = message

  /** A message that can't be sent is held again. */
  function release(send: () => Promise<unknown>): void {
    drop(message)
    send().catch(failure =>
      hold({ ...message, error: plainErrorText(failure, 'Message could not be sent.') }),
    )
  }

  /** If the chat has been moved to the local model meanwhile, this must not move it back. */
  function sendAnyway(): Promise<string> {
    const isLocal = staysOnDevice(workbench.chats.state.getState(), message.threadId)
    const { asTask } = message.options
    return sendUnchecked(workbench, isLocal ? { ...message, options: { asTask } } : message)
  }

  async function askOlni(): Promise<void> {
    const deskId = await deskThreadsOf(workbench).openMemberDeskThread(projectId, HOME_PLAYER)
    if (!deskId) throw new Error("Olni's chat could not be opened.")
    teamScreenOf(workbench).showMember(projectId, HOME_PLAYER)
    await workbench.chats.send(text, attachments, projectId, deskId, { targetBackend: 'home' })
  }

  return (
    <section className="home-player-held" role="alert" aria-label="Held message">
      <p>
        <strong>{isPrivate ? LOOKS_PRIVATE : UNREAD}</strong> {error}
      </p>
      <blockquote>{text}</blockquote>
      <footer>
        <Button size="small" look="primary" onClick={() => release(askOlni)}>
          Ask Olni instead
        </Button>
        <Button size="small" onClick={() => release(sendAnyway)}>
          Send anyway
        </Button>
        <Button size="small" look="quiet" onClick={() => drop(message)}>
          Discard
        </Button>
      </footer>
    </section>
  )
}
