import { ArrowDownToLine, CircleUser, Cpu, Mic, Monitor, Plug } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import type { SettingsSection } from '../frame/slots/contribution'
import { Button, Slot } from '../ui'

const SECTIONS: Record<SettingsSection, { label: string; icon: ReactNode; lead: string }> = {
  engines: {
    label: 'Engines',
    icon: <Cpu />,
    lead: 'Who answers your chats, in the cloud and on this computer.',
  },
  computer: { label: 'Computer', icon: <Monitor />, lead: 'What Nuvro may see and do here.' },
  voice: {
    label: 'Voice',
    icon: <Mic />,
    lead: 'How Nuvro talks and listens, what it has cost, and a check of your microphone.',
  },
  updates: {
    label: 'Updates',
    icon: <ArrowDownToLine />,
    lead: 'Which version this is, and how the next one arrives.',
  },
  account: { label: 'Account', icon: <CircleUser />, lead: 'Who you are, and how Nuvro looks.' },
  integrations: { label: 'Integrations', icon: <Plug />, lead: 'The services your team may work with.' },
}

/** The list of sections, and the blocks that the areas have contributed to the chosen one. */
export function Settings() {
  const { dialogs, slots } = useWorkbench()
  const tab = useStore(dialogs.state, state => state.settingsSection ?? 'engines')
  const { label, lead } = SECTIONS[tab]
  const blocks = slots.settings.filter(({ section }) => section === tab)
  return (
    <>
      <nav className="settings-sections" aria-label="Sections">
        {(Object.keys(SECTIONS) as SettingsSection[]).map(id => (
          <Button
            key={id}
            look="quiet"
            icon={SECTIONS[id].icon}
            aria-current={id === tab ? 'page' : undefined}
            autoFocus={id === tab}
            onClick={() => dialogs.openSettings(id)}
          >
            {SECTIONS[id].label}
          </Button>
        ))}
      </nav>
      <div key={tab} className="settings-page">
        <header>
          <h3>{label}</h3>
          <p>{lead}</p>
        </header>
        <Slot items={blocks.map(({ Content }) => Content)} />
      </div>
    </>
  )
}
