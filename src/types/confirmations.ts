/**
 * What a request carries to prove that the person just agreed. A ticket comes from the main process after its own
 * question, serves one action and lasts 15 seconds.
 */
import type { BootstrapTool } from './account'
import type { Result } from './result'
import type { VoiceDesktopActionKind } from './voiceActions'

/** Requests that let members work by themselves. */
export type AutonomyPolicyScope =
  | 'team-hub-loop-execute'
  | 'team-hub-launch-agent-install'
  | 'team-hub-launch-agent-load'
  | 'team-hub-launch-agent-unload'
  | 'team-hub-launch-agent-cleanup'
  | 'mission-run'
  | 'member-loop-run'
  | 'member-operate'
  | 'voice-orchestration-execute'

export interface AutonomyPolicyConfirmation {
  confirmed: true
  source: 'renderer-autonomy-policy'
  scope: AutonomyPolicyScope
  issuedAt: number
  ticket: string
}

export interface VoiceDesktopHumanIntentConfirmation {
  confirmed: true
  source: 'voice-desktop-parser'
  actionKind: VoiceDesktopActionKind
  issuedAt: number
  /** Empty when none could be had; the action is then refused. */
  ticket: string
}

export interface BootstrapInstallerConfirmation {
  confirmed: true
  source: 'setup-computer-installer'
  tool: BootstrapTool
  issuedAt: number
}

/** For the question's words: the teammate that would work, and how often. */
export interface WorkerAsked {
  projectPath?: string
  slug?: string
  everyMinutes?: number
}

/** The answer to a request for a ticket. */
export type ActionIntentTicket = Result<{
  source?: 'main-process-action-ticket'
  ticket?: string
  kind?: string
  scope?: AutonomyPolicyScope | null
  issuedAt?: number
  expiresAt?: number
}>
