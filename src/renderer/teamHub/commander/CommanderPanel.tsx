import { X } from 'lucide-react'
import type { FormEvent, KeyboardEvent } from 'react'
import { teamInputRouteLabel } from '../../../lib/teamHub/commander/routeLabel'
import { DEFAULT_MEMBER } from '../../chat/desks'
import { useKeptText } from '../../keptTexts'
import { AddProjectButton } from '../../projects/AddProjectButton'
import '../../chat/screen/splitChatPane.css'
import { useActiveProject, usePlace, useWorkbench } from '../../frame'
import { Button, EmptyState, IconButton } from '../../ui'
import { CommanderTranscript } from './CommanderTranscript'
import { commanderOf, useCommanderSupervisor } from './commander'
import type { CommanderProject } from './commanderLog'

/** The Commander beside whatever the person is looking at. */
export function CommanderPanel({ onClose }: { onClose: () => void }) {
  const project = useActiveProject()
  useCommanderSupervisor(project)
  return (
    <div className="chat-split" data-team-commander="" data-fills-small-window="">
      <header>
        <h2>Commander</h2>
        <IconButton label="Close Commander" icon={<X />} size="small" onClick={onClose} />
      </header>
      {project?.path ? (
        <>
          <CommanderTranscript projectId={project.id} />
          <CommandLine project={project} />
        </>
      ) : (
        <EmptyState title="Choose a project with a folder first." action={<AddProjectButton />} />
      )}
    </div>
  )
}

function CommandLine({ project }: { project: CommanderProject }) {
  const commander = commanderOf(useWorkbench())
  const [text, setText] = useKeptText(`commander:${project.id}`)
  const activeMember = usePlace(({ memberSlug }) => (memberSlug === DEFAULT_MEMBER ? undefined : memberSlug))

  function send(event: FormEvent): void {
    event.preventDefault()
    void commander.send(text, project, { activeMember })
    setText('')
  }

  function sendOnEnter(event: KeyboardEvent): void {
    if (event.key === 'Enter' && !event.shiftKey) send(event)
  }

  return (
    <form className="team-hub-commander-box" onSubmit={send}>
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the panel is opened in order to write here
        autoFocus
        aria-label="Talk to Commander"
        placeholder="Talk to Commander"
        rows={1}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={sendOnEnter}
      />
      <small>{teamInputRouteLabel(text, { activeMember })}</small>
      <Button type="submit" look="primary" size="small" disabled={!text.trim()}>
        Send
      </Button>
    </form>
  )
}
