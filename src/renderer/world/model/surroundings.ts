/** What all parts of a visit share: the project, the open board, drafts, and the only way into a teammate's chat. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { readWorldProgress, type WorldProgress } from '../../../lib/world/scene/progress'
import type { WorldMember } from '../../../types'
import type { DockedWorldProps, WorldRequest } from '../../teamHub/world/DockedTeamChatWorld'
import { windowStorage } from '../../windowStorage'
import { createAttempts, type IsCurrent } from './freshness'

export interface VisitNeeds extends Pick<DockedWorldProps, 'projectId' | 'draftCache' | 'onOpenChat'> {
  bridge: Bridge
  isVisible(): boolean
}

export type Board = { kind: 'map' | 'help' | 'work' | 'features' } | { kind: 'hall'; id: string }

interface SurroundingsState {
  board?: Board
  drafts: Record<string, string>
  progress: WorldProgress
  isOpeningChat: boolean
  chatError: string
}

interface ChatOpening {
  holds?: IsCurrent
  request?: WorldRequest
  /** Checks again that the request's subject hasn't changed. */
  check?: { confirm(): Promise<boolean>; otherwise: string }
}

const NOT_OPENED = 'Could not open this teammate.'

export type Surroundings = ReturnType<typeof createSurroundings>

export function createSurroundings({ bridge, projectId, draftCache, onOpenChat, isVisible }: VisitNeeds) {
  const progressKey = `nuvro:world-progress:${projectId}`
  const state = createStore<SurroundingsState>(() => ({
    drafts: Object.fromEntries(draftCache),
    progress: readWorldProgress(windowStorage.read(progressKey)),
    isOpeningChat: false,
    chatError: '',
  }))
  const nextOpening = createAttempts()
  let scopeToken: object | undefined

  /** A test for a new read: it holds while the visit lasts and somebody is looking. */
  function whileShown(alsoHolds: IsCurrent = () => true): IsCurrent {
    const token = scopeToken
    return () => token !== undefined && token === scopeToken && isVisible() && alsoHolds()
  }

  async function openChat(member: WorldMember, { holds, request, check }: ChatOpening): Promise<void> {
    const isNewest = nextOpening(() => true)
    const isCurrent = whileShown(() => isNewest() && (holds?.() ?? true))
    async function attempt(): Promise<string> {
      if (check && !(await check.confirm())) return check.otherwise
      if (!isCurrent()) return ''
      const answer = await onOpenChat(member, isCurrent, request)
      return answer.ok ? '' : answer.error || NOT_OPENED
    }
    if (!isCurrent()) return
    state.setState({ isOpeningChat: true, chatError: '' })
    const error = await attempt().catch(() => check?.otherwise ?? NOT_OPENED)
    if (isNewest()) state.setState({ isOpeningChat: false, chatError: isCurrent() ? error : '' })
  }

  return {
    state,
    bridge,
    projectId,
    whileShown,
    openChat,

    /** Each visit is a scope of its own. Returns the function that ends it. */
    enter(): () => void {
      scopeToken = {}
      return () => {
        scopeToken = undefined
      }
    },

    show: (board?: Board) => state.setState({ board, chatError: '' }),
    draftOf: (key: string): string => state.getState().drafts[key] ?? '',

    writeDraft(key: string, text: string): void {
      draftCache.set(key, text)
      state.setState({ drafts: Object.fromEntries(draftCache) })
    },

    noteProgress(change: (progress: WorldProgress) => Partial<WorldProgress>): void {
      state.setState(({ progress }) => ({ progress: { ...progress, ...change(progress) } }))
      windowStorage.write(progressKey, JSON.stringify(state.getState().progress))
    },
  }
}
