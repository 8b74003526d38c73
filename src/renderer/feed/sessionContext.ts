import { createContext, useContext } from 'react'
import { useStore } from 'zustand'
import type { FeedViewState } from '../../lib/feed/view/state/cardState'
import type { ViewState } from './model/core'
import type { FeedSession } from './model/session'
import { NO_TALK, type Talk } from './model/talks'

export const SessionContext = createContext<FeedSession | null>(null)

export const useFeed = (): FeedSession => useContext(SessionContext)!

export const useCards = <Piece>(select: (state: FeedViewState) => Piece): Piece =>
  useStore(useFeed().cards, select)

export const useView = <Piece>(select: (state: ViewState) => Piece): Piece => useStore(useFeed().view, select)

export const useTalk = <Piece>(cardId: string, select: (talk: Talk) => Piece): Piece =>
  useStore(useFeed().talks.state, talks => select(talks[cardId] ?? NO_TALK))

export const useMembers = () => useStore(useFeed().team.state, ({ members }) => members)
