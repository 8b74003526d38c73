import { ChevronsRight } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useChatState, useListed } from '../../chat/model'
import { IconButton, Menu, MenuItem, NameField } from '../../ui'
import { ChatStatusMark, useChatStatuses } from '../chatStatus/chatStatus'
import { shortcut } from '../navigation/shortcutNames'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { CloseTabDialog } from './CloseTabDialog'
import { type ChatTab, tabKey } from './chatTab'
import { fitTabStrip } from './fitTabStrip'
import { PanelCloseTabButton, PanelNewTabButton, PanelTab } from './PanelTabControls'
import { renameTab, useChatTabNames } from './tabNames'

/** A tab that is narrower shows too little of its name. */
const SLOT_WIDTH = 124
/** For the overflow and the new-tab button. */
const BUTTONS_WIDTH = 64
const MIDDLE_BUTTON = 1

interface ShownTab {
  tab: ChatTab
  key: string
  label: string
  project: string
  active: boolean
}

export function TabStrip() {
  const { chats, tabs } = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  const closing = useStore(tabs.state, state => state.closing)
  const statuses = useChatStatuses()
  const shown = useShownTabs()
  const [strip, slots] = useSlots()
  const [start, setStart] = useState<number>()
  const { visible, overflow, startIndex } = fitTabStrip(shown, slots, start)
  if (startIndex !== start) setStart(startIndex)
  const asked = closing && shown.find(({ key }) => key === tabKey(closing))

  return (
    <nav ref={strip} className="frame-tab-strip" aria-label="Tabs">
      {visible.map(tab => (
        <Tab key={tab.key} shown={tab} canClose={shown.length > 1 || tab.tab.kind !== 'empty-chat'} />
      ))}
      {overflow.length > 0 && (
        <Menu trigger={<IconButton label={`Other tabs (${overflow.length})`} icon={<ChevronsRight />} />}>
          {overflow.map(({ tab, key, label, project }) => (
            <MenuItem key={key} detail={project} onSelect={() => tabs.activate(tab)}>
              {label} <ChatStatusMark status={statuses[tab.threadId]} />
            </MenuItem>
          ))}
        </Menu>
      )}
      <PanelNewTabButton
        label="New chat"
        shortcut={shortcut('T')}
        disabled={!projectId}
        onClick={() => chats.newChat(projectId)}
      />
      {asked && (
        <CloseTabDialog
          label={asked.label}
          reason="running"
          onCancel={tabs.keepOpen}
          onConfirm={() => tabs.close(asked.tab)}
        />
      )}
    </nav>
  )
}

function Tab({
  shown: { tab, key, label, project, active },
  canClose,
}: {
  shown: ShownTab
  canClose: boolean
}) {
  const { tabs } = useWorkbench()
  const status = useChatStatuses()[tab.threadId]
  const [isRenaming, setRenaming] = useState(false)
  // The name of an empty chat would pass to the next one.
  const rename = () => setRenaming(tab.kind !== 'empty-chat')
  if (isRenaming)
    return (
      <PanelTab active>
        <NameField
          label="Tab name"
          name={label}
          onRename={name => renameTab(key, name)}
          onEnd={() => setRenaming(false)}
        />
      </PanelTab>
    )
  return (
    <PanelTab active={active} data-chrome-tab={tab.kind}>
      <button
        type="button"
        title={`${label} · ${project}`}
        aria-current={active ? 'page' : undefined}
        onClick={() => tabs.activate(tab)}
        onDoubleClick={rename}
        onKeyDown={event => event.key === 'F2' && rename()}
        onAuxClick={({ button }) => button === MIDDLE_BUTTON && tabs.requestClose(tab)}
      >
        <ChatStatusMark status={status} />
        <span>{label}</span>
      </button>
      {canClose && <PanelCloseTabButton tabIndex={active ? 0 : -1} onClick={() => tabs.requestClose(tab)} />}
    </PanelTab>
  )
}

function useShownTabs(): ShownTab[] {
  const { projects, tabs } = useWorkbench()
  const { list, activeKey } = useStore(tabs.state)
  const projectList = useStore(projects.state, state => state.list)
  const threadsByProject = useChatState(state => state.threadsByProject)
  const names = useChatTabNames()

  useListed(list.find(({ projectId }) => !threadsByProject[projectId])?.projectId)

  return list.map(tab => {
    const key = tabKey(tab)
    const project = projectList?.find(({ id }) => id === tab.projectId)?.name ?? ''
    const title = () =>
      threadsByProject[tab.projectId]?.find(({ id }) => id === tab.threadId)?.title ?? 'Chat'
    const own = tab.kind === 'chat' ? title() : tab.kind === 'team-chat' ? project : 'New chat'
    return { tab, key, project, label: names[key] || own, active: key === activeKey }
  })
}

/** A ref for the strip, and how many tabs fit into it. */
function useSlots() {
  const strip = useRef<HTMLElement>(null)
  const [slots, setSlots] = useState(1)
  useLayoutEffect(() => {
    const element = strip.current!
    const measure = () =>
      setSlots(Math.max(1, Math.floor((element.clientWidth - BUTTONS_WIDTH) / SLOT_WIDTH)))
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    measure()
    return () => sizes.disconnect()
  }, [])
  return [strip, slots] as const
}
