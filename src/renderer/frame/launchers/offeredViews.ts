import {
  CircleDot,
  Contact,
  Cpu,
  Flag,
  GalleryVerticalEnd,
  Globe,
  House,
  Inbox,
  LayoutGrid,
  ListChecks,
  MessageSquare,
  MessagesSquare,
  Orbit,
  Users,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { CalendarIcon } from '../../integrations/calendar/CalendarIcon'
import { type MainView, normalizeMainView } from '../mainView'
import type { Slots } from '../slots/slots'

export interface ViewEntry {
  view: MainView
  label: string
  Icon: ComponentType
  /** With it the view has a row at the top of the sidebar. */
  navKey?: string
}

const VIEWS: readonly ViewEntry[] = [
  { view: 'chat', label: 'Chats', Icon: MessageSquare },
  { view: 'teamChat', label: 'Team chat', Icon: MessagesSquare },
  { view: 'teamHub', label: 'Team', Icon: Users, navKey: 'team' },
  { view: 'tasks', label: 'Tasks', Icon: ListChecks, navKey: 'tasks' },
  { view: 'missions', label: 'Missions', Icon: Flag },
  { view: 'engines', label: 'Engines', Icon: Cpu, navKey: 'engines' },
  { view: 'inbox', label: 'Inbox', Icon: Inbox, navKey: 'inbox' },
  { view: 'calendar', label: 'Calendar', Icon: CalendarIcon, navKey: 'calendar' },
  { view: 'crm', label: 'CRM', Icon: Contact, navKey: 'crm' },
  { view: 'apps', label: 'Apps', Icon: LayoutGrid },
  { view: 'feed', label: 'Element', Icon: GalleryVerticalEnd },
  { view: 'browser', label: 'Browser', Icon: Globe },
  { view: 'gmOrb', label: 'Orb', Icon: CircleDot },
  { view: 'orb', label: 'Orb stage', Icon: Orbit },
  { view: 'dovuvuru', label: 'Dovuvuru', Icon: House },
]

export const viewLabel = (view: MainView): string => VIEWS.find(entry => entry.view === view)?.label ?? ''

/** An area has contributed the view, and it is switched on. */
export const isOffered = ({ views }: Slots, view: MainView): boolean =>
  views.has(view) && normalizeMainView(view) === view

export const offeredViews = (slots: Slots): ViewEntry[] => VIEWS.filter(({ view }) => isOffered(slots, view))
