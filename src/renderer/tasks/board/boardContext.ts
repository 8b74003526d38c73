/** What the parts of the board share. It is made when the view opens, and ends with it. */
import { createContext, useContext } from 'react'
import { useStore } from 'zustand'
import type { Workbench } from '../../frame'
import { createTaskActions } from '../model/actions'
import { createTaskBoard } from '../model/board'
import type { BoardState } from '../model/boardState'
import { createPolicy } from '../model/policy'
import { createTaskChats } from '../model/taskChats'
import { createVerification } from '../model/verificationChat'
import { noteTasksChanged } from '../taskChanges'

export function createBoardSession(workbench: Workbench) {
  const { bridge } = workbench
  const now = Date.now
  const policy = createPolicy()
  const projects = () => workbench.projects.state.getState().list ?? []
  const onProjectChanged = (projectId: string) => noteTasksChanged(workbench, projectId)
  const { showChat, sendToChat } = createTaskChats(workbench, policy)
  const board = createTaskBoard({ bridge, projects, policy, onProjectChanged, now })
  const actions = createTaskActions({ bridge, board, policy, sendToChat, onProjectChanged, now })
  const startVerificationChat = createVerification({ board, actions, sendToChat })
  return { board, actions, policy, showChat, sendToChat, startVerificationChat }
}

export const BoardContext = createContext<ReturnType<typeof createBoardSession> | null>(null)

export const useBoardSession = () => useContext(BoardContext)!

export const useBoardState = <Piece>(select: (state: BoardState) => Piece): Piece =>
  useStore(useBoardSession().board.state, select)

export const useIsBusy = (key: string): boolean =>
  useBoardState(state => state.operations[key]?.state === 'busy')
