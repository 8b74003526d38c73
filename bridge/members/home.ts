import type { HomePlayerStatus, LocalModelFit, MindResult, Result } from '../../src/types'
import { bareEvent, bareRequest, event, request } from '../kinds'

/** The teammate that runs on this computer, and the private ideas that it saves. */
export const home = {
  getHomePlayerFit: bareRequest<LocalModelFit>().on('tarquen:home-player-fit'),
  getHomePlayerStatus: bareRequest<HomePlayerStatus>().on('tarquen:home-player-status'),
  signHomePlayer: bareRequest<HomePlayerStatus>().on('tarquen:home-player-sign'),
  cancelHomePlayerInstall: bareRequest<HomePlayerStatus>().on('tarquen:home-player-cancel-install'),
  uninstallHomePlayer: request<{ confirmation: string }, Result>(),
  onHomePlayerEvent: event<HomePlayerStatus>(),
  /** Whether a message looks too private for a teammate in the cloud. */
  checkHomePrivate: request<{ text: string }, { private: boolean; outcome: string; ms: number }>()
    .on('tarquen:home-private-check')
    .args('text'),

  mindList: bareRequest<MindResult>().on('mind:list'),
  mindAdd: request<{ said: string }, MindResult>().on('mind:add'),
  mindVote: request<{ id: string; vote: 'keep' | 'pass' }, MindResult>().on('mind:vote'),
  mindAsk: request<{ id: string; question: string; requestId: string }, MindResult>().on('mind:ask'),
  onMindText: event<{ id: string; requestId: string; text: string }>().on('mind:text'),
  onMindChanged: bareEvent().on('mind:changed'),
}
