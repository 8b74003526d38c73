/** The voice of a window: it starts and ends the conversation, ties it to a chat, and says what the person should see. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../lib/base/errors'
import { LIVE_MODEL } from '../../../lib/voice/session/models'
import type { VoiceTelemetryPayload } from '../../../types'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { VOICE_OPEN_CHAT_HINT, VOICE_SIGN_IN_HINT } from '../../chat/composer/composerButtonLabels'
import { staysOnDevice } from '../../chat/model'
import { perWindow, type Workbench } from '../../frame'
import { warmVoiceParsers } from '../actions/desktopAction'
import { type VoiceError, voiceErrorOf } from '../session/connectErrors'
import { SESSION_CLOSED, summarizeVoiceServerEvent } from '../session/events'
import { RealtimeVoiceSession, type VoiceActivity, type VoiceSessionOptions } from '../session/session'
import { onVoiceSettingsChange, readVoiceSettings } from '../settings/voiceSettings'
import { isVoiceVisible } from '../visibility'
import { defineAgentTool } from './agentTool'
import { createVoiceCommandRunner } from './commandRunner'
import { createVoiceFinalizationTracker, type Finalization, needsAttention } from './finalization'
import { describeMicrophoneCodeError, describeMicrophoneRecovery, probeMicrophoneStatus } from './microphone'
import { describeVoiceError, NOT_CLOSED, type Remedy, type VoiceNotice } from './notices'
import { recordForSelfTest } from './selfTestLists'
import { voiceConfigOptions } from './sessionOptions'
import { soleConversation } from './soleConversation'
import { createVoiceTasks, type VoiceChat } from './tasks'
import { createVoiceTranscriptMerger } from './transcript'
import { createTranscriptWriter } from './transcriptWriter'
import { keepUnconfirmed, unconfirmedBefore } from './unconfirmed'

export interface VoiceModeBinding {
  available: boolean
  unavailableLabel?: string
  connecting: boolean
  /** True during a conversation, and already while it connects. */
  active: boolean
  activity: VoiceActivity
  /** The last conversation ended in an error. */
  error: boolean
  conversationKey?: string
  taskLabel?: string
  notice?: VoiceNotice
}

interface Conversation {
  /** The id of its finalization record. */
  id: number
  chat: VoiceChat
  /** The account that pays for it. */
  accountOwner: string | undefined
  session: RealtimeVoiceSession
  stopFollowingSettings(): void
  giveWay(closed: Promise<void>): void
}

export const voiceOf = perWindow(createVoiceController)

function createVoiceController(workbench: Workbench) {
  const { bridge, chats, navigation, projects, dialogs } = workbench
  const account = accountOf(workbench)
  const tasks = createVoiceTasks(chats)
  const place = () => navigation.state.getState().place
  const signedIn = () => isSignedIn(account.state.getState().config)
  const accountOwner = () => account.state.getState().config?.accountOwner
  // A failure to log must not disturb a conversation.
  const log = (event: VoiceTelemetryPayload) => void bridge.logVoiceTelemetry(event).catch(() => {})
  let conversation: Conversation | undefined
  /** Settles once the service has acknowledged the last conversation's end, or timed out. */
  let lastClosed = Promise.resolve()
  let loopStarts = 0

  const state = createStore<VoiceModeBinding>(() => ({ ...standing(), error: false }))

  function standing() {
    const snapshot = conversation?.session.getSnapshot()
    const chat = conversation?.chat
    const hint = !signedIn() ? VOICE_SIGN_IN_HINT : !place().projectId ? VOICE_OPEN_CHAT_HINT : undefined
    return {
      available: Boolean(conversation) || !hint,
      unavailableLabel: account.state.getState().config && hint,
      active: Boolean(conversation),
      connecting: snapshot?.connected === false,
      activity: snapshot?.activity ?? 'idle',
      conversationKey: chat && `${chat.projectId}:${chat.threadId}`,
      taskLabel: loopStarts > 0 ? 'Starting the team loop' : chat && tasks.current(chat.threadId)?.label,
    }
  }
  const publish = () => state.setState(standing())

  const runCommand = createVoiceCommandRunner({
    bridge,
    projects,
    tasks,
    markLoopStart() {
      loopStarts++
      publish()
      return () => {
        loopStarts--
        publish()
      }
    },
  })

  const tracker = createVoiceFinalizationTracker({
    check: sinceMs => bridge.checkVoiceFinalization({ sinceMs }),
    onChange(record) {
      logFinalization(record, log)
      keepUnconfirmed(record)
      const { notice } = state.getState()
      if (needsAttention(record) && !notice && !conversation) state.setState({ notice: NOT_CLOSED })
      if (record.status === 'confirmed' && notice === NOT_CLOSED) state.setState({ notice: undefined })
    },
  })

  const beginAlone = soleConversation(() => end('other_window'))

  const leftOpen = unconfirmedBefore()
  if (leftOpen) tracker.resume(leftOpen)

  function start(): void {
    const { projectId } = place()
    const chat = { projectId, threadId: place().threadId || chats.newThread(projectId) }
    const projectName = projects.find(projectId)?.name ?? ''
    const settings = readVoiceSettings()
    const id = tracker.begin()
    const merge = createVoiceTranscriptMerger(crypto.randomUUID())
    const write = createTranscriptWriter(chats, chat, error => {
      if (conversation?.id === id) fail({ message: messageOf(error) }, { endsConversation: true })
    })
    const agentTool = defineAgentTool({
      isChatSelected: () => place().projectId === projectId && place().threadId === chat.threadId,
      runCommand: command => runCommand(chat, command).finally(write),
      feedBack: (command, result) => session.tellTaskResult(command, result),
      log,
    })
    const options: VoiceSessionOptions = {
      ...voiceConfigOptions(settings, projectName),
      auth: bridge,
      tools: [agentTool],
      postToolResponse: true,
      onTrace(eventType) {
        if (eventType === 'connect.ready') tracker.connected(id)
        log({ kind: 'voice_connection', eventType, model: settings.model, voice: settings.voice })
      },
      onError: error => fail(error, { endsConversation: !session.getSnapshot().connected }),
      onEvent(event) {
        recordForSelfTest('__TARQUEN_VOICE_SMOKE_EVENTS', () => summarizeVoiceServerEvent(event))
        tracker.event(id, event.type)
        const message = merge(event)
        if (message) write(message)
        if (event.type === SESSION_CLOSED && conversation?.id === id) end('server')
      },
    }
    const session = new RealtimeVoiceSession(options)
    session.subscribe(publish)
    // Only the speed changes at once: another model or voice needs a new connection.
    const stopFollowingSettings = onVoiceSettingsChange(({ speed }) =>
      session.configure({ ...options, ...voiceConfigOptions({ ...settings, speed }, projectName) }),
    )
    const giveWay = beginAlone(
      () => void session.connect(),
      error => conversation?.id === id && fail(voiceErrorOf(error), { endsConversation: true }),
    )
    conversation = { id, chat, accountOwner: accountOwner(), session, stopFollowingSettings, giveWay }
    state.setState({ ...standing(), error: false, notice: undefined })
    // If this fails, the first sentence reports it.
    warmVoiceParsers().catch(() => {})
  }

  function end(cause: 'user' | 'server' | 'error' | 'signed_out' | 'window_closed' | 'other_window'): void {
    if (!conversation) return
    const { id, session, stopFollowingSettings, giveWay } = conversation
    const { connected, sessionConfig } = session.getSnapshot()
    conversation = undefined
    stopFollowingSettings()
    tracker.stop(id, cause)
    if (connected && sessionConfig.model === LIVE_MODEL)
      lastClosed = tracker.waitFor(id, ({ status }) => status !== 'closing')
    session.destroy()
    giveWay(lastClosed)
    publish()
  }

  function fail(error: VoiceError, { endsConversation }: { endsConversation: boolean }): void {
    const described = describeVoiceError(error)
    const microphone = described.kind === 'mic' ? describeMicrophoneCodeError(error) : undefined
    log({
      kind: 'voice_error',
      ...error,
      recoveryKind: described.kind,
      recoveryAction: described.action,
      microphoneStatus: microphone?.status,
    })
    if (endsConversation) end('error')
    const notice = (microphone && describeMicrophoneRecovery(microphone)) ?? described
    state.setState({ error: endsConversation, notice })
  }

  const dismiss = () => state.setState({ notice: undefined, error: false })

  async function probe(request: boolean): Promise<void> {
    const notice = describeMicrophoneRecovery(await probeMicrophoneStatus({ request }))
    state.setState({ notice, error: Boolean(notice) })
  }

  async function openMicrophoneSettings(): Promise<void> {
    const { error } = await bridge.openMicrophonePermissions()
    const { notice } = state.getState()
    if (error && notice) state.setState({ notice: { ...notice, detail: error } })
  }

  const remedies: Record<Remedy['action'], () => unknown> = {
    request: () => probe(true),
    check: () => probe(false),
    open_system_settings: openMicrophoneSettings,
    refresh_session: () => account.load().then(dismiss),
    add_credits: () => dialogs.openSettings('account'),
    open_voice_settings: () => dialogs.openSettings('voice'),
    check_closed: () => tracker.check(tracker.attention()!.id),
  }

  navigation.state.subscribe(publish)
  tasks.state.subscribe(publish)
  account.state.subscribe(() => {
    const isTheirs = signedIn() && conversation?.accountOwner === accountOwner()
    if (conversation && !isTheirs) end('signed_out')
    else publish()
  })
  // A conversation is heard in the cloud, which must hear nothing of a chat that has moved to the local model.
  chats.state.subscribe(known => {
    if (conversation && staysOnDevice(known, conversation.chat.threadId)) end('user')
  })
  // Without its button a conversation would listen on unseen.
  isVoiceVisible.subscribe(isVisible => isVisible || end('user'))
  // A session that isn't ended goes on billing for minutes.
  addEventListener('pagehide', event => {
    end('window_closed')
    event.waitUntil?.(lastClosed)
  })

  return {
    state,
    dismiss,
    toggle: () => (conversation ? end('user') : start()),
    remedy: (action: Remedy['action']) => void remedies[action](),
  }
}

function logFinalization(
  { status, cause, confirmedBy }: Finalization,
  log: (event: VoiceTelemetryPayload) => void,
) {
  if (status === 'connecting' || status === 'live' || status === 'checking') return
  const severity =
    status === 'confirmed' ? 'info' : status === 'closing' || status === 'unconfirmed' ? 'warn' : 'error'
  log({ kind: 'voice_finalization', status, eventType: cause, code: confirmedBy, severity })
}
