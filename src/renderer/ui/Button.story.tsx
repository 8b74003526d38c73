import { ArrowUp, FolderOpen, PanelLeft, Plus, Search, Square } from 'lucide-react'
import { Button, IconButton } from '.'

const looks = ['primary', 'plain', 'quiet', 'danger'] as const

export const Rest = () => (
  <div className="gallery-row">
    {looks.map(look => (
      <Button key={look} look={look}>
        {look}
      </Button>
    ))}
  </div>
)
export const WithIcon = () => (
  <div className="gallery-row">
    {looks.map(look => (
      <Button key={look} look={look} icon={<FolderOpen />}>
        Open a folder
      </Button>
    ))}
  </div>
)
export const Sizes = () => (
  <div className="gallery-row">
    {(['small', 'medium', 'large'] as const).map(size => (
      <Button key={size} size={size} icon={<Plus />}>
        New chat
      </Button>
    ))}
  </div>
)
export const Disabled = () => (
  <div className="gallery-row">
    {looks.map(look => (
      <Button key={look} look={look} disabled>
        {look}
      </Button>
    ))}
  </div>
)
export const Busy = () => (
  <div className="gallery-row">
    {looks.map(look => (
      <Button key={look} look={look} busy busyLabel="Saving…">
        Save
      </Button>
    ))}
  </div>
)
export const Icons = () => (
  <div className="gallery-row">
    <IconButton label="Search" shortcut="⌘K" icon={<Search />} />
    <IconButton label="Sidebar" pressed icon={<PanelLeft />} />
    <IconButton label="Send" look="primary" icon={<ArrowUp />} />
    <IconButton label="Stop" look="primary" icon={<Square />} disabled />
    <IconButton label="New chat" size="small" icon={<Plus />} />
    <IconButton label="New chat" size="large" icon={<Plus />} />
  </div>
)
