import { RefreshCw } from 'lucide-react'
import type { AppScreenAnswer } from '../../../types'
import { paragraphs } from '../../chat/prompts/promptText'
import { isCloudEngine } from '../../engines/enginePickerGroups'
import { usePlace, useWorkbench } from '../../frame'
import { Button, EmptyState, IconButton, SectionLoading } from '../../ui'
import type { AppScreenProps } from '../builtInApps'
import { AppExperienceView } from '../screen/AppExperienceView'
import { useRequest, Warning } from '../useRequest'
import { AppIcon } from './AppIcon'
import { AskForGraph } from './AskForGraph'
import { useAppScreen, useShownScreen } from './useAppScreen'

/** An app whose screen is data: from its seed or its connector. */
export function BlocksApp({ app, projectPath }: AppScreenProps) {
  const { bridge, chats, engines } = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  const { answer, callbacks } = useAppScreen(app.slug, projectPath)
  const { error, send } = useRequest('That did not work. Try again.')

  /** The work gets its own chat beside the app, with an engine that runs on this computer. */
  async function handOver(prompt: string, about?: string) {
    const isLocal = !isCloudEngine({ id: engines.state.getState().defaults.backend })
    const engine = isLocal ? undefined : { backend: 'claude' as const }
    const threadId = chats.newThread(projectId, undefined, [], { openInSplit: true, engine })
    await chats.send(prompt, [], projectId, threadId, about ? { modelText: paragraphs(about, prompt) } : {})
    return { ok: true }
  }
  const onAction = projectId
    ? (prompt: string, about?: string) => void send(() => handOver(prompt, about))
    : undefined

  if (!answer) return <SectionLoading />
  if (!answer.ok || !answer.experience)
    return (
      <EmptyState
        isFailure={!answer.ok}
        icon={<AppIcon app={app} />}
        title={answer.ok ? `${app.name} has no screen to show` : `${app.name} could not be opened`}
        action={!answer.ok && <Button onClick={callbacks.onRefresh}>Try again</Button>}
      >
        {answer.error ?? app.description}
      </EmptyState>
    )
  return (
    <div className="apps-page">
      <Warning>{error}</Warning>
      <p className="apps-lead">{app.description}</p>
      <AppExperienceView
        experience={answer.experience}
        {...callbacks}
        onAction={onAction}
        onConnect={id => void send(() => bridge.startIntegration(id))}
      />
      <AskForGraph app={app} projectPath={projectPath} />
    </div>
  )
}

/** Buttons for the app's bar. */
export function BlocksAppTools({ app, projectPath }: AppScreenProps) {
  const { answer, refresh } = useShownScreen(app.slug, projectPath)
  if (!answer?.connector) return null
  return (
    <>
      <LiveDataBadge {...answer} />
      <IconButton label="Refresh" icon={<RefreshCw />} size="small" onClick={() => void refresh()} />
    </>
  )
}

function LiveDataBadge({ connected, source }: AppScreenAnswer) {
  const isLive = connected === true && source !== 'local-crm-fallback'
  return (
    <span className="apps-badge" data-live-data={isLive} title={isLive ? 'Live data' : 'Sample data'}>
      {isLive ? 'Live' : 'Sample'}
    </span>
  )
}
