/** What the Commander keeps of each project: its chat, and its record of what it supervises. All windows share both. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { listOf, recordOf } from '../../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import type {
  CommanderMessage,
  CommanderMessageMeta,
} from '../../../lib/teamHub/commander/context/transcript'
import type { CommanderSupervisor } from '../../../lib/teamHub/commander/supervisor/record'
import { normalizeTeamCommanderSupervisorPayload } from '../../../lib/teamHub/loop/commanderSupervisor'
import type { Project } from '../../../types'
import { newMessageId } from '../../chat/model/turns/turn'
import type { windowStorage } from '../../windowStorage'

const MESSAGES_KEY = 'tarquen:team-commander-messages:v1'
const SUPERVISOR_KEY = 'tarquen:team-commander-supervisor:v1'
/** The storage is small, and tasks keep their work. */
const MESSAGES_KEPT = 200

export type CommanderProject = Pick<Project, 'id' | 'name' | 'path'>

/** Every window makes it: each writes the whole chat, and would undo a change that it doesn't know. */
interface ChatChange {
  projectId: string
  added?: CommanderMessage
  /** A message's id. */
  dropped?: string
}

export interface CommanderLogNeeds {
  bridge: Pick<Bridge, 'readTeamCommanderSupervisor' | 'writeTeamCommanderSupervisor'>
  storage: Pick<typeof windowStorage, 'read' | 'write'>
  otherWindows: Pick<BroadcastChannel, 'postMessage' | 'onmessage'>
}

export type CommanderLog = ReturnType<typeof createCommanderLog>

export function createCommanderLog({ bridge, storage, otherWindows }: CommanderLogNeeds) {
  const read = <Value>(key: string, soundOf: (stored: unknown, projectId: string) => Value) =>
    Object.fromEntries(
      Object.entries(recordOf(jsonOf(storage.read(key) ?? ''))).map(([id, stored]) => [
        id,
        soundOf(stored, id),
      ]),
    )
  const readSupervisors = () => read(SUPERVISOR_KEY, normalizeTeamCommanderSupervisorPayload)
  const state = createStore(() => ({
    messages: read(MESSAGES_KEY, messagesIn),
    supervisors: readSupervisors(),
  }))
  const supervisorOf = (projectId: string) => state.getState().supervisors[projectId]
  const messagesOf = (projectId: string) => state.getState().messages[projectId] ?? []

  function add(
    projectId: string,
    role: CommanderMessage['role'],
    text: string,
    meta?: CommanderMessageMeta,
  ): void {
    const added = { id: newMessageId(), role, text, createdAt: Date.now(), ...(meta && { meta }) }
    changeEverywhere({ projectId, added })
  }

  function changeEverywhere(change: ChatChange): void {
    changeHere(change)
    otherWindows.postMessage(change)
  }

  function changeHere({ projectId, added, dropped }: ChatChange): void {
    const others = messagesOf(projectId).filter(({ id }) => id !== dropped && id !== added?.id)
    const changed = [...others, ...(added ? [added] : [])].slice(-MESSAGES_KEPT)
    const messages = { ...state.getState().messages, [projectId]: changed }
    state.setState({ messages })
    storage.write(MESSAGES_KEY, JSON.stringify(messages))
  }
  otherWindows.onmessage = ({ data }) => changeHere(data)

  function keep(projectId: string, supervisor: CommanderSupervisor): void {
    const supervisors = { ...state.getState().supervisors, [projectId]: supervisor }
    state.setState({ supervisors })
    storage.write(SUPERVISOR_KEY, JSON.stringify(supervisors))
  }

  return {
    state,
    add,
    supervisorOf,
    messagesOf,

    drop: (projectId: string, { id }: CommanderMessage) => changeEverywhere({ projectId, dropped: id }),

    /** The team's loop obeys the file, so the chat reports a failed write. */
    async changeSupervisor(
      { id, path }: Pick<Project, 'id' | 'path'>,
      changes: Partial<CommanderSupervisor>,
    ): Promise<void> {
      const supervisor = normalizeTeamCommanderSupervisorPayload(
        { ...supervisorOf(id), ...changes, updatedAt: Date.now() },
        id,
      )
      if (!supervisor || !path) return
      keep(id, supervisor)
      const written = await bridge
        .writeTeamCommanderSupervisor({ projectPath: path, projectId: id, supervisor })
        .catch(() => undefined)
      if (!written?.ok)
        add(
          id,
          'assistant',
          "I could not save this in the project, so the team's loop does not know of it yet.",
        )
    },

    /** Takes the project's record if it is newer. */
    async loadSupervisor({ id, path }: Pick<Project, 'id' | 'path'>): Promise<void> {
      const filed = path ? await bridge.readTeamCommanderSupervisor(path).catch(() => undefined) : undefined
      const supervisor = normalizeTeamCommanderSupervisorPayload(filed?.supervisor, id)
      if (supervisor && supervisor.updatedAt > (supervisorOf(id)?.updatedAt ?? 0)) keep(id, supervisor)
    },

    /** For changes by other windows. */
    onStorage({ key }: Pick<StorageEvent, 'key'>): void {
      if (key === SUPERVISOR_KEY) state.setState({ supervisors: readSupervisors() })
    },
  }
}

const messagesIn = (stored: unknown): CommanderMessage[] =>
  listOf(stored)
    .filter(isRecord)
    .filter(({ text }) => typeof text === 'string')
    .map(({ id, role, text, createdAt, meta }, index) => ({
      id: String(id ?? index),
      role: role === 'user' ? 'user' : 'assistant',
      text: String(text),
      createdAt: Number(createdAt) || 0,
      ...(isRecord(meta) && { meta }),
    }))
