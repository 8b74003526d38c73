import { useStore } from 'zustand'
import {
  cloudEngineOptions,
  codexSpeedModesFor,
  EnginePicker,
  engineOptions,
  useEngines,
  useEnginesState,
} from '../../engines'
import { useApprovedAgents } from '../../engines/picker/useApprovedAgents'
import { engineSwitchingOf } from '../../engines/switching'
import { useWorkbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { Button, Slot } from '../../ui'
import { HOME_PLAYER } from '../desks/deskThreads'
import {
  type EngineDefaults,
  useChatState,
  useChats,
  useEngineChoice,
  useIsReadOnly,
  useIsRunning,
  useIsStopping,
  useRunStart,
} from '../model'
import { ChatQueue } from './ChatQueue'
import { ComposerNotices } from './ComposerNotices'
import { activeChatTaskMembers } from './chatTaskMembers'
import { useComposing } from './composing'
import { Input, type InputProps } from './Input'
import { lastUserMessageId } from './useChatSendFeedback'

export interface ChatComposerProps extends Pick<InputProps, 'ref'> {
  projectId: string
  /** Empty for a chat that begins with the first message. */
  threadId: string
  projectPath: string
  isCloudProject?: boolean
}

/** The composer at the foot of a chat. */
export function ChatComposer({ ref, projectId, threadId, projectPath, isCloudProject }: ChatComposerProps) {
  const chats = useChats()
  const { slots } = useWorkbench()
  const isRunning = useIsRunning(threadId)
  const isReadOnly = useIsReadOnly(threadId)
  const startedAt = useRunStart(threadId)
  const isStopping = useIsStopping(threadId)
  const newestId = useChatState(state => lastUserMessageId(state.messagesByThread[threadId]))
  const member = useChatState(state => state.contextByThread[threadId]?.teamMember ?? '')
  const engine = useNextEngine(threadId)
  const isEngineKnown = useIsEngineKnown(threadId)
  const takesTasks = useTakesTasks(projectId, member)
  return (
    <>
      {!isReadOnly && <ComposerNotices threadId={threadId} engineId={engine.backend} />}
      <Input
        ref={ref}
        conversationKey={`${projectId}:${threadId}`}
        projectPath={projectPath}
        takesTasks={takesTasks && Boolean(projectPath)}
        engine={isEngineKnown ? engine : undefined}
        lastUserMessageId={newestId}
        onSend={(text, attachments, options) =>
          chats.send(text, attachments, projectId, threadId, { ...options, isFromComposer: true })
        }
        run={isRunning ? { startedAt, isStopping, onStop: () => chats.stopThread(threadId) } : undefined}
        lock={isReadOnly && <HeldElsewhere onNewChat={() => chats.newChat(projectId)} />}
        queue={!isReadOnly && <ChatQueue threadId={threadId} />}
        picker={
          // The home player's private chat must not reach another engine.
          member !== HOME_PLAYER && (
            <Picker threadId={threadId} projectPath={projectPath} isCloudProject={isCloudProject} />
          )
        }
        voice={<Slot items={slots.composerButtons} projectId={projectId} threadId={threadId} />}
      />
    </>
  )
}

const HeldElsewhere = ({ onNewChat }: { onNewChat: () => void }) => (
  <>
    <span role="status">Another window is working in this chat. You can write here once it leaves.</span>
    <Button size="small" onClick={onNewChat}>
      New chat
    </Button>
  </>
)

/** Also true for a teammate who isn't in the roster, or not yet. */
function useTakesTasks(projectId: string, slug: string): boolean {
  return useStore(teamPanelOf(useWorkbench()).state, ({ teamByProject }) => {
    const member = teamByProject[projectId]?.find(listed => listed.slug === slug) ?? { slug }
    return slug !== '' && activeChatTaskMembers([member]).length > 0
  })
}

/** The engine for the next message: the person's pick, else the chat's, else the default for new chats. */
function useNextEngine(threadId: string): EngineDefaults {
  const defaults = useEnginesState(state => state.defaults)
  const own = useEngineChoice(threadId)
  const picked = useStore(useComposing().picks, picks => picks[threadId])
  const isOlnis = useChatState(state => state.contextByThread[threadId]?.teamMember === HOME_PLAYER)
  return { ...defaults, ...defined(own), ...picked, ...(isOlnis && { backend: 'home' }) }
}

/** False while a chat is being read: the default for new chats must not stand in for its own engine. */
function useIsEngineKnown(threadId: string): boolean {
  const isPicked = useStore(useComposing().picks, picks => Boolean(picks[threadId]?.backend))
  const isRead = useChatState(
    ({ messagesByThread, loadFailures }) =>
      !threadId || threadId in messagesByThread || threadId in loadFailures,
  )
  return isPicked || isRead
}

const defined = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<Fields>

function Picker({
  threadId,
  projectPath,
  isCloudProject,
}: Pick<ChatComposerProps, 'threadId' | 'projectPath' | 'isCloudProject'>) {
  const approved = useApprovedAgents(projectPath)
  const engines = useEngines()
  const { selectThreadEngine } = engineSwitchingOf(useWorkbench())
  const { picks } = useComposing()
  const choice = useNextEngine(threadId)
  const { readiness, cloud, models, catalog, isChecking } = useEnginesState(state => state)

  function change({
    backend,
    codexReasoningEffort,
    codexSpeedMode,
    claudeEffortByModel,
    ...picked
  }: Partial<EngineDefaults>): void {
    if (backend) return void selectThreadEngine(backend, { threadId })
    engines.setDefaults({
      ...defined({ codexReasoningEffort, codexSpeedMode, claudeEffortByModel }),
      ...picked,
    })
    if (threadId) picks.setState(known => ({ [threadId]: { ...known[threadId], ...picked } }))
  }
  return (
    <EnginePicker
      engines={[
        ...cloudEngineOptions(cloud, isCloudProject || choice.backend === 'nuvro'),
        ...engineOptions(readiness),
        ...approved.agents,
      ]}
      models={models}
      speedModes={codexSpeedModesFor(catalog, choice.codexModel)}
      choice={choice}
      isChecking={isChecking}
      onChange={change}
      onOpen={approved.look}
    />
  )
}
