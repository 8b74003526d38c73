import type { WorkState } from './Status'

export const connectionLabels = {
  checking: 'Checking',
  connect: 'Connect',
  connecting: 'Finish in your browser',
  cancel: 'Cancel',
  on: 'Connected',
  disconnect: 'Disconnect',
  attention: 'Needs attention',
  retry: 'Reconnect',
  confirming: 'Press again to disconnect',
  disconnecting: 'Disconnecting',
  empty: 'No connections yet.',
}

type Label = keyof typeof connectionLabels

export type ConnectionStatus = 'checking' | 'off' | 'connecting' | 'on' | 'attention' | 'disconnecting'

interface ShownState {
  text?: Label
  dot?: WorkState
  button?: {
    label: Label
    isPrimary?: boolean
    /** Who hears of the press; without one, the row asks for a second press. */
    report?: 'onConnect' | 'onDisconnect' | 'onCancel' | 'onRetry'
  }
}

export const connectionStates: Record<ConnectionStatus | 'confirming', ShownState> = {
  checking: { text: 'checking' },
  off: { button: { label: 'connect', isPrimary: true, report: 'onConnect' } },
  connecting: { text: 'connecting', dot: 'working', button: { label: 'cancel', report: 'onCancel' } },
  on: { text: 'on', dot: 'done', button: { label: 'disconnect' } },
  attention: {
    text: 'attention',
    dot: 'stopped',
    button: { label: 'retry', isPrimary: true, report: 'onRetry' },
  },
  confirming: { text: 'on', dot: 'done', button: { label: 'confirming', report: 'onDisconnect' } },
  disconnecting: { text: 'disconnecting' },
}
