/** The page's side of the bridge: the object `tarquen`, made from the table of members. */
import type { WindowTarget } from '../src/lib/windows/windowTarget'
import { channelOf, type EventMember, type Member, type PageFunction } from './kinds'
import { type Members, members } from './members'

/** The functions of a group are in an object of their own, such as `tarquen.computerUse.stop()`. */
type Group<Prefix extends string> = {
  readonly [Name in keyof Members as Name extends `${Prefix}.${infer Own}` ? Own : never]: PageFunction<
    Members[Name]
  >
}
type TopLevel = {
  readonly [Name in keyof Members as Name extends `${string}.${string}` ? never : Name]: PageFunction<
    Members[Name]
  >
}

export interface Bridge extends Omit<TopLevel, 'pathForFile'> {
  /** What this window was opened for. */
  readonly windowTarget: WindowTarget | null
  readonly computerUse: Group<'computerUse'>
  /** Returns the path of a file that was dropped or picked, and approves it for reading. Empty if the file has none. */
  pathForFile(file: File): Promise<string>
}

export interface BridgeNeeds {
  ipcRenderer: {
    invoke(channel: string, ...values: unknown[]): Promise<unknown>
    send(channel: string, ...values: unknown[]): void
    on(channel: string, listener: Listener): unknown
    removeListener(channel: string, listener: Listener): unknown
  }
  /** Returns a file object's path on disk, as the shell knows it. */
  getPathForFile(file: File): Promise<string>
  windowTarget: WindowTarget | null
}

type Listener = (event: unknown, payload?: unknown) => void

export function createBridge({ ipcRenderer, getPathForFile, windowTarget }: BridgeNeeds): Bridge {
  const bridge: Record<string, unknown> = { windowTarget }
  for (const [name, member] of Object.entries(members)) place(bridge, name, pageFunction(name, member))

  // A page can ask only for a file that it was given: this replaces the function that takes a path.
  const approve = bridge.pathForFile as (payload: { filePath: string }) => Promise<string>
  bridge.pathForFile = async (file: File) => {
    try {
      const filePath = await getPathForFile(file)
      return filePath ? await approve({ filePath }) : ''
    } catch {
      return ''
    }
  }
  return bridge as unknown as Bridge

  function pageFunction(name: string, member: Member) {
    // Each function works out its channel only when it is called, because most never are.
    switch (member.kind) {
      case 'request':
        return (...args: unknown[]) => ipcRenderer.invoke(channelOf(name, member), ...member.values(...args))
      case 'one-way':
        return (...args: unknown[]) => ipcRenderer.send(channelOf(name, member), ...member.values(...args))
      case 'event':
        return subscriberFor(name, member)
    }
  }

  function subscriberFor(name: string, member: EventMember) {
    let held: Parameters<Listener> | undefined
    const hold: Listener = (...values) => {
      held = values
    }
    if (member.isHeld) ipcRenderer.on(channelOf(name, member), hold)
    return (callback: (payload?: unknown) => void) => {
      const channel = channelOf(name, member)
      const listener = listenerFor(member, callback)
      ipcRenderer.on(channel, listener)
      if (member.isHeld) ipcRenderer.removeListener(channel, hold)
      const early = held
      held = undefined
      if (early) listener(...early)
      return () => {
        ipcRenderer.removeListener(channel, listener)
      }
    }
  }
}

function listenerFor(member: EventMember, callback: (payload?: unknown) => void): Listener {
  const call: Listener = member.isBare ? () => callback() : (_event, payload) => callback(payload)
  if (!member.isForgiving) return call
  return (event, payload) => {
    try {
      call(event, payload)
    } catch {
      // An error in one listener must not disturb the others.
    }
  }
}

function place(bridge: Record<string, unknown>, name: string, value: unknown) {
  const [group, own] = name.split('.') as [string, string?]
  if (own) bridge[group] = { ...(bridge[group] as object), [own]: value }
  else bridge[group] = value
}
