import { deskThreadsOf, HOME_PLAYER } from '../chat/desks/deskThreads'
import { useWorkbench } from '../frame'
import { teamScreenOf } from '../members/teamScreen'
import { Button } from '../ui'
import { plainErrorText } from '../ui/plainErrorText'
import { type HeldMessage, heldMessagesOf, sendUnchecked } from './privateCheck'

/** A message that looked private and has gone nowhere yet. */
export function HeldMessageBar({ message }: { message: HeldMessage }) {
  const workbench = useWorkbench()
  const { setState } = heldMessagesOf(workbench)
  const { id, text, attachments, projectId, error } = message
  const discard = () => setState(({ held }) => ({ held: held.filter(other => other.id !== id) }))

  /** One that can't be sent is held again. */
  function release(send: () => Promise<unknown>): void {
    discard()
    send().catch(failure => {
      const again = { ...message, error: plainErrorText(failure, 'Message could not be sent.') }
      setState(({ held }) => ({ held: [...held, again] }))
    })
  }

  async function askOlni(): Promise<void> {
    const deskId = await deskThreadsOf(workbench).openMemberDeskThread(projectId, HOME_PLAYER, {
      title: 'Olni',
    })
    if (!deskId) throw new Error("Olni's chat could not be opened.")
    teamScreenOf(workbench).showMember(projectId, HOME_PLAYER)
    await workbench.chats.send(text, attachments, projectId, deskId, { targetBackend: 'home' })
  }

  return (
    <section className="home-player-held" role="alert" aria-label="Held message">
      <p>
        <strong>This looks private, so it has not left this Mac.</strong> {error}
      </p>
      <blockquote>{text}</blockquote>
      <footer>
        <Button size="small" look="primary" onClick={() => release(askOlni)}>
          Ask Olni instead
        </Button>
        <Button size="small" onClick={() => release(() => sendUnchecked(workbench, message))}>
          Send anyway
        </Button>
        <Button size="small" look="quiet" onClick={discard}>
          Discard
        </Button>
      </footer>
    </section>
  )
}
