import type { ComponentType } from 'react'
import type { ViewName } from '../../../lib/windows/viewNames'
import type { ChatHooks } from '../../chat/model'
import type { MessageCard } from '../../chat/thread'
import type { MainView } from '../mainView'
import type { Workbench } from '../workbench/workbench'

/**
 * What an area adds to a window. Its `contribution.ts` comes with the page, so it imports little: whatever isn't seen at
 * once is a `lazyView`. Components get what they need with `useWorkbench`, and draw nothing while they have nothing to show.
 */
export interface Contribution {
  views?: { readonly [View in MainView]?: ComponentType }
  panels?: readonly SidePanel[]
  settings?: readonly SettingsBlock[]
  /** Dialogs and prompts over every view. Always mounted: each knows itself whether it is open. */
  overlays?: readonly ComponentType[]
  shortcuts?: readonly Shortcut[]
  /** Actions of the command palette. */
  commands?: readonly Command[]
  /** At the right of the top bar. */
  topBarItems?: readonly ComponentType[]
  /** `SidebarNavRow`s at the top of the sidebar, below those of the main views. */
  sidebarNav?: readonly ComponentType[]
  /** At the foot of the sidebar. */
  sidebarItems?: readonly ComponentType[]
  /** The sidebar's other side, beside the list of chats. */
  sidebarRoster?: ComponentType
  /** Over the main chat, and at its right: what it belongs to. */
  aboveChat?: readonly ComponentType<{ projectId: string; threadId: string }>[]
  besideChat?: readonly ComponentType<{ projectId: string; threadId: string }>[]
  /** Bars and banners. The thread id is empty in a chat that has no message yet. */
  aboveComposer?: readonly ComponentType<{ projectId: string; threadId: string }>[]
  /** In a chat's composer, right after the engine picker. */
  composerButtons?: readonly ComponentType<{ projectId: string; threadId: string }>[]
  messageCards?: readonly MessageCard[]
  /** Called once, when the chats first ask for a hook. */
  chatHooks?(workbench: Workbench): ChatHooks
  /** For what has to be heard or read while nothing of the area is shown. Runs after the page's first drawing. */
  start?(workbench: Workbench): void
}

export interface Command {
  label: string
  Icon: ComponentType
  /** As it is printed. */
  shortcut?: string
  run(workbench: Workbench): void
}

/** Opens beside the main view, through `workbench.panels`. It draws its own header. */
export interface SidePanel {
  id: ViewName
  title: string
  /** In pixels. */
  width: { preferred: number; min: number }
  /** With it the person can drag the panel's edge. It keeps their choice. */
  chosenWidth?: { max: number; read(): number; write(width: number): void }
  /** It closes when the person goes to another tab. */
  closesWithTab?: boolean
  /** Once it was open, closing only hides it: what runs in it goes on. */
  staysMounted?: boolean
  Content: ComponentType<{ onClose: () => void }>
}

export type SettingsSection = 'engines' | 'computer' | 'voice' | 'updates' | 'account' | 'integrations'

/** A section of the settings consists of the blocks that name it. */
export interface SettingsBlock {
  section: SettingsSection
  Content: ComponentType
}

/** Pressed with Command or Control. The frame's own keys come first. */
export interface Shortcut {
  /** In lower case. */
  key: string
  alt?: boolean
  shift?: boolean
  run(workbench: Workbench): void
}
