import { FolderOpen, Search, WifiOff } from 'lucide-react'
import { Button, Card, EmptyState, KeyCap, Spinner, TextField } from '.'

export const Type = () => (
  <div style={{ maxWidth: 'var(--measure)' }}>
    <div style={{ fontSize: 'var(--text-title)', fontWeight: 600, lineHeight: 'var(--leading-tight)' }}>
      What shall we build today?
    </div>
    <div style={{ fontSize: 'var(--text-screen)', fontWeight: 600 }}>Garden planner</div>
    <div style={{ fontSize: 'var(--text-heading)', fontWeight: 600 }}>Watering plan</div>
    <p>
      The beds on the south side dry out first, so the plan starts there. Each valve opens for eleven minutes
      in the morning, and the last one waits until the tank has refilled.
    </p>
    <div style={{ fontSize: 'var(--text-small)', color: 'var(--ink-2)' }}>Read 2 files, ran 1 search</div>
    <div style={{ fontSize: 'var(--text-caption)', color: 'var(--ink-3)' }}>14:32 · 1,204 tokens</div>
  </div>
)

export const Fields = () => (
  <div style={{ display: 'grid', gap: 16, maxWidth: 320 }}>
    <TextField label="Search" hidesLabel placeholder="Search chats" icon={<Search />} />
    <TextField label="Name" defaultValue="Greenhouse" hint="It shows in the sidebar." />
    <TextField label="Address" defaultValue="garden" error="An address begins with https://." />
    <TextField label="Locked" defaultValue="Not now" disabled />
  </div>
)

export const Empty = () => (
  <EmptyState
    icon={<FolderOpen />}
    title="No project yet"
    action={<Button look="primary">Open a folder</Button>}
  >
    A project is a folder on this computer. Chats and teammates work in it.
  </EmptyState>
)

export const Failed = () => (
  <EmptyState isFailure icon={<WifiOff />} title="You are offline" action={<Button>Try again</Button>}>
    Chats on this computer still work.
  </EmptyState>
)

export const Small = () => (
  <div className="gallery-row">
    <Spinner label="Loading" />
    <KeyCap>⌘K</KeyCap>
    <Card>A card holds one thing among others.</Card>
  </div>
)
