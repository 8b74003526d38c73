import { ArrowUp, Cloud, FolderPlus, LogIn, Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useStore } from 'zustand'
import { isSignedIn } from '../account/account'
import { accountOf } from '../account/accountOf'
import { Mark } from '../account/Mark'
import { useWorkbench } from '../frame'
import { SettingsButton } from '../settings/SettingsButton'
import { Button, IconButton } from '../ui'
import { saveErrorText } from '../ui/plainErrorText'
import { windowStorage } from '../windowStorage'
import { openCloudWorkspace } from './firstCloudProject'
import { NAME_BEAT } from './meeting/firstMeeting'
import { greetingFor } from './messages'
import { onboardingFirstName, readOnboardingProfile } from './onboardingProfile'
import { talkFirst } from './talkFirstShell'
import './welcome.css'

/** A window without a project. The conversation begins here, and goes on in the chat with the first answer. */
export function Welcome() {
  const workbench = useWorkbench()
  const account = accountOf(workbench)
  const config = useStore(account.state, state => state.config)
  const isAdding = useStore(workbench.projects.state, state => state.isAdding)
  const [answer, setAnswer] = useState('')
  const [isSending, setSending] = useState(false)
  const [isOpening, setOpening] = useState(false)
  const [failure, setFailure] = useState('')
  const profile = readOnboardingProfile(windowStorage)
  const hasMet = profile.completedAt !== undefined
  const knownName = onboardingFirstName('', config?.userEmail)

  async function attempt(work: Promise<unknown>, fallback: string): Promise<void> {
    setFailure('')
    await work.catch(error => setFailure(saveErrorText(error, fallback)))
  }

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (isSending || !answer.trim()) return
    setSending(true)
    await attempt(
      talkFirst(workbench, profile, answer),
      'I could not start our chat. Try again, or add a folder.',
    )
    setSending(false)
  }

  async function openCloud(): Promise<void> {
    setOpening(true)
    await attempt(openCloudWorkspace(workbench), 'Your cloud workspace could not be opened. Try again.')
    setOpening(false)
  }

  return (
    <main className="onboarding-welcome">
      <div>
        <Mark />
        <h1>{greetingFor(profile)}</h1>
        <p>{hasMet ? 'What are we working on?' : NAME_BEAT.text}</p>
        <form onSubmit={send}>
          <input
            // biome-ignore lint/a11y/noAutofocus: it is all that the screen asks for
            autoFocus
            aria-label="Your answer"
            autoComplete="off"
            placeholder={
              hasMet ? 'Say what you want done' : `${knownName || 'Your name'}, or just say what you need`
            }
            value={answer}
            onChange={({ target }) => setAnswer(target.value)}
          />
          <IconButton
            type="submit"
            look="primary"
            label="Continue"
            icon={<ArrowUp />}
            disabled={isSending || !answer.trim()}
          />
        </form>
        <small role="alert">{failure}</small>
      </div>
      <footer>
        <Button
          look="quiet"
          icon={<FolderPlus />}
          busy={isAdding}
          onClick={() =>
            attempt(workbench.listActions.addFolder(), 'That folder could not be added. Try another one.')
          }
        >
          Add a folder
        </Button>
        <Button look="quiet" icon={<Search />} onClick={() => workbench.dialogs.open('projectPicker')}>
          Find or create a project
        </Button>
        {isSignedIn(config) && (
          <Button look="quiet" icon={<Cloud />} busy={isOpening} onClick={openCloud}>
            Work in the cloud
          </Button>
        )}
        {config && !isSignedIn(config) && (
          <Button look="quiet" icon={<LogIn />} onClick={() => account.showSignIn(true)}>
            Sign in
          </Button>
        )}
        <SettingsButton />
      </footer>
    </main>
  )
}
